import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import '../kit/tokens.css';

/** Shows a view until it is closed, or anew with other properties. */
export function openView(view: ReactNode): { show(view: ReactNode): void; close(): void } {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  const show = (next: ReactNode) => flushSync(() => root.render(next));
  show(view);
  return {
    show,
    close() {
      root.unmount();
      place.remove();
    },
  };
}

/** Shows a view until the test ends. Returns what shows it anew with other properties. */
export function draw(view: ReactNode): (view: ReactNode) => void {
  const { show, close } = openView(view);
  onTestFinished(close);
  return show;
}
