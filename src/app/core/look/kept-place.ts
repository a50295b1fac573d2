import { provideEnvironmentInitializer } from '@angular/core';
import { tabStops } from './tab-stops.ts';

type Place = Pick<MutationRecord, 'target' | 'nextSibling'>;

/**
 * What has the focus may go: a cross with what it takes away, a button that has done its work. Whoever works by key then
 * stays beside it, and types nothing into nowhere.
 */
export const provideKeptPlace = () =>
  provideEnvironmentInitializer(() => {
    let last: HTMLElement | null = null;
    document.addEventListener('focusin', ({ target }) => {
      const element = target as HTMLElement;
      last = element.matches('main :focus-visible') ? element : null;
    });
    // Who clicks beside it has left it.
    document.addEventListener('pointerdown', () => (last = null), { capture: true });
    // And so has who scrolls it out of sight: a long table then lets go of its row, and knows where the keys go on.
    document.addEventListener('scroll', ({ target }) => last && isPast(last, target as Element) && (last = null), {
      capture: true,
    });
    new MutationObserver((changes) => {
      if (!last || document.activeElement !== document.body || last.checkVisibility()) return;
      const gone = last;
      last = null;
      const place: Place | undefined = gone.isConnected
        ? { target: gone.parentElement!, nextSibling: gone.nextSibling }
        : changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(gone)));
      // Another screen says itself where it begins.
      if (!place || (place.target as Element).querySelector(':scope > router-outlet')) return;
      // And so do most parts of one.
      setTimeout(() => document.activeElement === document.body && stayAt(place));
    }).observe(document.body, { childList: true, subtree: true });
  });

function isPast(element: Element, frame: Element): boolean {
  if (!frame.contains(element) || !frame.getBoundingClientRect) return false;
  const [own, seen] = [element.getBoundingClientRect(), frame.getBoundingClientRect()];
  return own.bottom < seen.top || own.top > seen.bottom;
}

function stayAt({ target, nextSibling }: Place): void {
  const isBehind = (stop: Element) =>
    !!nextSibling?.isConnected && !(nextSibling.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_PRECEDING);
  for (let place = target as Element | null; place?.closest('main'); place = place.parentElement) {
    const stops = tabStops(place);
    const next = stops.find(isBehind) ?? stops.at(-1);
    if (next) return next.focus();
  }
}
