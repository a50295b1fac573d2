/**
 * The one message over the whole window while nothing else can be done: it stands in index.html, so that it shows
 * before the application runs. The last call wins; without a text the window is free again.
 */
export function overlay(text?: string): void {
  const loader = document.getElementById('appLoader') as HTMLDialogElement;
  if (!text) return loader.close();
  loader.querySelector('strong')!.textContent = text;
  if (loader.matches(':modal')) return;
  loader.close();
  loader.showModal();
}
