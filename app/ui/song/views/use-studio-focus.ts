import { type FocusEvent, type PointerEvent, type SyntheticEvent, useRef } from 'react';
import { useStudio } from './use-studio.ts';

const CLICKED = 'button, summary, input[type="checkbox"], input[type="range"]';
const KEEPS_KEYS = '[data-piano-roll], [data-song-studio]';

/**
 * For the studio's root. A control that the pointer has worked hands the keys back at once: it may be disabled or gone
 * in a moment, and the next Ctrl+Z would then be the mixer's. One pull of a slider and one typed name are one step.
 */
export function useStudioFocus() {
  const { history } = useStudio().engine;
  const byPointer = useRef(false);
  const endTyping = useRef(() => {});
  /** Unless another has taken them meanwhile, as the field that a clip's menu leads to. */
  const handBack = (control: Element) =>
    control.matches(':focus') && control.closest<HTMLElement>(KEEPS_KEYS)?.focus({ preventScroll: true });
  return {
    onKeyDownCapture() {
      byPointer.current = false;
    },
    onPointerDownCapture({ target, currentTarget }: PointerEvent<HTMLElement>) {
      byPointer.current = true;
      if (!(target as Element).matches('input[type="range"]')) return;
      const end = history.beginGesture();
      const pulling = new AbortController();
      const letGo = () => {
        pulling.abort();
        end();
      };
      for (const type of ['pointerup', 'pointercancel']) {
        currentTarget.ownerDocument.addEventListener(type, letGo, { signal: pulling.signal });
      }
    },
    onFocus({ target }: FocusEvent<HTMLElement>) {
      if (target.matches('input[type="text"]')) endTyping.current = history.beginGesture();
      else if (byPointer.current && target.matches(CLICKED)) {
        // The browser begins no drag from a press whose focus was taken away.
        if (target.draggable) setTimeout(handBack, 0, target);
        else handBack(target);
      }
    },
    onBlur: () => endTyping.current(),
    onChange({ target }: SyntheticEvent) {
      if (byPointer.current && (target as Element).matches('select')) handBack(target as Element);
    },
  };
}
