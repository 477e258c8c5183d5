import { controlAround, elementAt } from './controls.ts';

/**
 * Many people double-click buttons too, and the first click may bring another control under the pointer: TAKE, for one.
 * The second click doesn't press that.
 */
export function guardDoubleClicks(page: Window): () => void {
  const listening = new AbortController();
  let first: Element | undefined;

  const hear = (event: MouseEvent): void => {
    const element = elementAt(event);
    const control = element && controlAround(element);
    if (event.type === 'mousedown' && event.detail === 1) first = control;
    if (event.detail < 2 || !control || control === first) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const) {
    page.addEventListener(type, hear, { capture: true, signal: listening.signal });
  }
  return () => listening.abort();
}
