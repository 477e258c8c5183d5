import type { KeyboardEvent, PointerEvent } from 'react';
import type { VenueEditor } from '../engine/venue-editor.ts';
import { resizeScreenByGesture, type ScreenGesture } from '../model/screen-box.ts';
import type { VenueScreen } from '../model/venue.ts';
import { editScreen } from '../operations/edit-layouts.ts';

/** Pixels. A hand that only meant to click moves less than this. */
const TREMOR = 3;
/** Pixels within which a line of the plan draws a screen to itself. */
const REACH = 6;
const STEP = 0.01;

const arrows: Readonly<Record<string, readonly [dx: number, dy: number]>> = {
  ArrowLeft: [-STEP, 0],
  ArrowRight: [STEP, 0],
  ArrowUp: [0, -STEP],
  ArrowDown: [0, STEP],
};

/** What pointer and keys do on a tile or one of its handles. Alt lets go of the lines; Escape puts the screen back. */
export function screenGestureProps(
  venues: VenueEditor,
  screen: VenueScreen,
  gesture: ScreenGesture,
  editable: boolean,
) {
  const select = () => venues.change({ selectedId: screen.id });
  return {
    onClick: select,

    onPointerDown({ button, pointerId, clientX, clientY, currentTarget }: PointerEvent<HTMLElement>): void {
      select();
      const plan = currentTarget.parentElement?.offsetParent?.getBoundingClientRect();
      const drag = button === 0 && plan?.width && plan.height && venues.drag(screen, gesture);
      if (!drag) return;
      const ended = new AbortController();
      const early = { signal: ended.signal, capture: true };
      const endWith = (last: () => void): void => {
        ended.abort();
        last();
      };
      const hear = (type: `pointer${'move' | 'up' | 'cancel'}`, answer: (event: globalThis.PointerEvent) => void) =>
        window.addEventListener(type, (event) => event.pointerId === pointerId && answer(event), early);
      let moved = false;

      hear('pointermove', (event) => {
        const [dx, dy] = [event.clientX - clientX, event.clientY - clientY];
        moved ||= Math.hypot(dx, dy) >= TREMOR;
        if (!moved) return;
        const reach = event.altKey ? 0 : REACH;
        drag.move({ x: dx / plan.width, y: dy / plan.height }, { x: reach / plan.width, y: reach / plan.height });
      });
      hear('pointerup', () => endWith(drag.drop));
      hear('pointercancel', () => endWith(drag.cancel));
      window.addEventListener('keydown', ({ key }) => key === 'Escape' && endWith(drag.cancel), early);
      currentTarget.setPointerCapture(pointerId);
    },

    onKeyDown(event: KeyboardEvent): void {
      const arrow = arrows[event.key];
      if (!arrow && event.key !== 'Enter' && event.key !== ' ') return;
      // Also on a locked plan: elsewhere these keys take and turn what the audience sees.
      event.preventDefault();
      select();
      if (arrow && editable) venues.edit(editScreen, screen.id, resizeScreenByGesture(screen, gesture, ...arrow));
    },
  };
}
