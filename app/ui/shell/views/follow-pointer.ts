import type { PointerEvent as Press } from 'react';

/** Tells how far the pointer has come from the press, until it lets go. */
export function followPointer(press: Press<HTMLElement>, moved: (dx: number, dy: number) => void): void {
  press.preventDefault();
  press.stopPropagation();
  const { currentTarget: grip, clientX, clientY } = press;
  const move = (now: PointerEvent) => moved(now.clientX - clientX, now.clientY - clientY);
  grip.setPointerCapture(press.pointerId);
  grip.addEventListener('pointermove', move);
  grip.addEventListener('lostpointercapture', () => grip.removeEventListener('pointermove', move), { once: true });
}
