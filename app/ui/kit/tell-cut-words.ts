import type { PointerEvent } from 'react';

/** For the `onPointerEnter` of words that may end in dots: while they do, the hover text has them whole. */
export function tellCutWords({ currentTarget: words }: PointerEvent<HTMLElement>): void {
  if (words.scrollWidth > words.clientWidth) words.title = words.textContent;
  else words.removeAttribute('title');
}
