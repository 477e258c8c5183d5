import type { KeyboardEvent, PointerEvent } from 'react';
import { arrowKeys } from '../../../shared/arrow-keys.ts';
import { holdPointer } from '../../kit/hold-pointer.ts';
import type { VenueEditor } from '../engine/venue-editor.ts';
import { resizeScreenByGesture, type ScreenGesture } from '../model/screen-box.ts';
import type { VenueScreen } from '../model/venue.ts';
import { editScreen } from '../operations/edit-layouts.ts';

/** Pixels within which a line of the plan draws a screen to itself. */
const REACH = 6;
const STEP = 0.01;

/** What pointer and keys do on a tile or one of its handles. Alt lets go of the lines; Escape puts the screen back. */
export function screenGestureProps(
  venues: VenueEditor,
  screen: VenueScreen,
  gesture: ScreenGesture,
  editable: boolean,
) {
  const select = () => venues.layouts.change({ selectedId: screen.id });
  return {
    onClick: select,

    onPointerDown(press: PointerEvent<HTMLElement>): void {
      const { button, clientX, clientY, currentTarget } = press;
      select();
      const plan = currentTarget.parentElement?.offsetParent?.getBoundingClientRect();
      const drag = button === 0 && plan?.width && plan.height && venues.drag(screen, gesture);
      if (!drag) return;
      holdPointer(currentTarget, press, {
        move(now) {
          const reach = now.altKey ? 0 : REACH;
          const way = { x: (now.clientX - clientX) / plan.width, y: (now.clientY - clientY) / plan.height };
          drag.move(way, { x: reach / plan.width, y: reach / plan.height });
        },
        giveBack: drag.cancel,
        givesBackWhenLost: true,
        end: (how) => how === 'given back' || drag.drop(),
      });
    },

    onKeyDown(event: KeyboardEvent): void {
      const arrow = arrowKeys[event.key];
      if (!arrow && event.key !== 'Enter' && event.key !== ' ') return;
      // Also on a locked plan: elsewhere these keys take and turn what the audience sees.
      event.preventDefault();
      select();
      if (!arrow || !editable) return;
      const edited = resizeScreenByGesture(screen, gesture, arrow.x * STEP, arrow.y * STEP);
      venues.edit(editScreen, screen.id, edited);
    },
  };
}
