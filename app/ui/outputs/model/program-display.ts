import { displayIdFor, displayLabel, isSamePlace, projector } from './displays.ts';
import type { DetectedDisplay, OutputState } from './output-channel.ts';

type Area = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

export type FoundDisplay = {
  readonly id: string;
  readonly index: number;
  readonly label: string;
  readonly area: Area;
};

/** The chosen display by its id; nothing when it is not there any more. */
export function displayWithId(displays: readonly DetectedDisplay[], id = ''): FoundDisplay | undefined {
  const index = displays.findIndex((display, position) => isSamePlace(displayIdFor(display, position), id));
  const display = displays[index];
  return (
    display && {
      id: displayIdFor(display, index),
      index,
      label: displayLabel(display, index),
      area: freeArea(display),
    }
  );
}

/** Where Program goes: to the display that was chosen, else to the first that is not the operator's own. */
export function programDisplay({ displays, programDisplayId }: OutputState) {
  return displayWithId(displays, programDisplayId) ?? displayWithId(displays, projector(displays)?.id);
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
