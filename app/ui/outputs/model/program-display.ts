import { displayIdFor, displayLabel, freeScreen, isSameDisplay, projector, wasChosen } from './displays.ts';
import type { DetectedDisplay, OutputState } from './output-channel.ts';

type Area = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

export type FoundDisplay = {
  readonly id: string;
  readonly index: number;
  readonly label: string;
  readonly area: Area;
  /** The operator's own. */
  readonly isDesk: boolean;
};

/** The chosen display by its id; nothing when it is not there any more. */
export const displayWithId = (displays: readonly DetectedDisplay[], id = ''): FoundDisplay | undefined =>
  found(
    displays,
    displays.findIndex((display, position) => isSameDisplay(displayIdFor(display, position), id)),
  );

function found(displays: readonly DetectedDisplay[], index: number): FoundDisplay | undefined {
  const display = displays[index];
  return (
    display && {
      id: displayIdFor(display, index),
      index,
      label: displayLabel(display, index),
      area: freeArea(display),
      isDesk: display.isPrimary,
    }
  );
}

/**
 * Where Program goes: to the display that was chosen, or, before one was, to the first that isn't the operator's own.
 * While the chosen one is gone, only to one that no other output has: a stage monitor keeps its words.
 */
export function programDisplay({ displays, programDisplayId, channels }: OutputState): FoundDisplay | undefined {
  const chosen = displayWithId(displays, programDisplayId);
  if (chosen) return chosen;
  if (!wasChosen(programDisplayId)) return found(displays, projector(displays));
  const used = channels.map(({ displayId }) => displayWithId(displays, displayId)?.index);
  return found(displays, freeScreen(displays, used));
}

/** The display without the bars of the desktop. */
function freeArea({ left, top, width, height, availLeft, availTop, availWidth, availHeight }: DetectedDisplay): Area {
  return {
    x: availLeft ?? left,
    y: availTop ?? top,
    width: availWidth ?? width,
    height: availHeight ?? height,
  };
}
