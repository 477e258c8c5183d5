import { Signal } from '../../shell/signal.ts';

/**
 * Counts up when the browser's graphics process has ended and begun again, as after a driver's restart: every canvas and
 * every tile has lost what was painted on it.
 */
export const restored = new Signal(0);

let isCounted = false;

// On its way down: this event doesn't rise. Each canvas of the page sends one.
window.addEventListener(
  'contextrestored',
  () => {
    if (isCounted) return;
    isCounted = true;
    setTimeout(() => {
      isCounted = false;
      restored.set(restored.get() + 1);
    });
  },
  true,
);
