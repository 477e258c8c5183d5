/**
 * Stream and recording end with this page, and a link such as "Open offline backgrounds" is one stray click away.
 * Downloads and reloads pass. Ends with the returned function.
 */
export function stayOnAir(mayLeave: () => boolean, say: (sentence: string) => void): () => void {
  const hold = (event: NavigateEvent): void => {
    const leaves = event.navigationType === 'push' && !event.destination.sameDocument && event.downloadRequest === null;
    if (!leaves || mayLeave()) return;
    event.preventDefault();
    say('Stop streaming and recording before leaving the console');
  };
  // Not every browser tells where a page is going.
  const { navigation } = globalThis;
  navigation?.addEventListener('navigate', hold);
  return () => navigation?.removeEventListener('navigate', hold);
}
