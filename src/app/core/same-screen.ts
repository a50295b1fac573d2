import type { Router } from '@angular/router';

/**
 * Answers later whether the user is still on this screen, and not on the way to another: what an answer of the books leads
 * to is for nobody who writes something else by then.
 */
export function sameScreen(router: Router): () => boolean {
  const { url } = router;
  return () => router.url === url && !router.currentNavigation();
}
