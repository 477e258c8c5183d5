import { isFlag, isListOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { displayAt, displayIdFor, idsOf, isSameDisplay } from './displays.ts';
import type { DetectedDisplay } from './output-channel.ts';
import { displayWithId, type FoundDisplay } from './program-display.ts';

/** Where an open output window was put. */
export type OutputPlace = {
  /** Empty: there was no display for it. */
  readonly displayId: string;
  readonly fullscreen: boolean;
  /** Present while it waits beside the console: the displays that were there when it began to, none of them its own. */
  readonly without?: readonly string[];
};

export const isOutputPlace = isRecordOf<OutputPlace>({
  displayId: isText,
  fullscreen: isFlag,
  without: isOptional(isListOf(isText)),
});

/**
 * The display that an open output belongs on: the one that was chosen for it, else the one that it stands on. Who waits
 * also takes a display that has come since: a projector may return with another size. Nothing: it has to wait.
 */
export function homeOf(
  { displayId, without }: OutputPlace,
  displays: readonly DetectedDisplay[],
  chosenId: string | undefined,
): FoundDisplay | undefined {
  const newcomer = displays.findIndex(
    (display, index) => !display.isPrimary && !without?.some((id) => isSameDisplay(id, displayIdFor(display, index))),
  );
  return (
    displayWithId(displays, chosenId) ??
    displayWithId(displays, displayId) ??
    (without && displayWithId(displays, idsOf(displays)[newcomer]))
  );
}

/** The place of a window that somebody else has put there, such as a recalled snapshot. */
export function placeAt(
  { bounds, fullscreen }: { readonly bounds: { readonly x: number; readonly y: number }; readonly fullscreen: boolean },
  displays: readonly DetectedDisplay[],
): OutputPlace {
  const display = displayAt(displays, bounds);
  const displayId = display && displayIdFor(display, displays.indexOf(display));
  return displayId ? { displayId, fullscreen } : { displayId: '', fullscreen, without: idsOf(displays) };
}
