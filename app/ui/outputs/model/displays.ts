import type { DetectedDisplay } from './output-channel.ts';

/** Assumed while the screens are not known. */
export const defaultMainDisplay: DetectedDisplay = {
  label: 'Main display',
  left: 0,
  top: 0,
  width: 1920,
  height: 1080,
  isPrimary: true,
};

/** Where it stands, and its name where it has one of its own: that moves along with it. */
export function displayIdFor({ left, top, width, height, name }: DetectedDisplay, index: number): string {
  return `display-${index + 1}-${left}-${top}-${width}-${height}${name ? `-${name}` : ''}`;
}

export const idsOf = (displays: readonly DetectedDisplay[]): readonly string[] => displays.map(displayIdFor);

/** Whether the id names a display. The one that everybody starts with is only a number. */
export const wasChosen = (id: string): boolean => read(id).place !== '';

type Known = { readonly place: string; readonly size: string; readonly name: string };

function read(id: string): Known {
  const [, place = '', size = '', name = ''] = id.match(/^display-\d+-(-?\d+--?\d+)-(\d+-\d+)-?(.*)$/s) ?? [];
  return { place, size, name };
}

/** Whether a window that was put on the one needs no move to stand on the other. */
export function isSamePlace(id: string, other: string): boolean {
  const [one, two] = [read(id), read(other)];
  return one.place !== '' && one.place === two.place && one.size === two.size;
}

/** Whether both name the same display. Its number changes when another one comes or goes. */
export function isSameDisplay(id: string, other: string): boolean {
  const [one, two] = [read(id), read(other)];
  return one.name && two.name ? one.name === two.name : isSamePlace(id, other);
}

/** A name that two displays share tells nothing: those are known by their places. */
export const withOwnNames = (displays: readonly DetectedDisplay[]): readonly DetectedDisplay[] =>
  displays.map((display) => {
    const isOwn = display.label && displays.filter(({ label }) => label === display.label).length === 1;
    return isOwn ? { ...display, name: display.label } : display;
  });

/**
 * The new ids of displays that are known by old ones. Pulling one monitor moves those beside it on the desktop. One
 * without a name that has left its place is the one of its size that stands now where none stood before.
 */
export function newIdsOf(
  known: readonly string[],
  before: readonly DetectedDisplay[],
  displays: readonly DetectedDisplay[],
): ReadonlyMap<string, string> {
  const left = new Set(idsOf(displays));
  const found = new Map<string, string>();
  const all = [...idsOf(before), ...known];
  const find = (isIt: (id: string, now: string) => boolean): void => {
    for (const id of all) {
      const now = found.has(id) ? undefined : [...left].find((one) => isIt(id, one));
      if (!now) continue;
      left.delete(now);
      for (const same of all) if (same === id || isSameDisplay(same, id)) found.set(same, now);
    }
  };
  find(isSameDisplay);
  for (const [index, display] of displays.entries()) if (display.isPrimary) left.delete(displayIdFor(display, index));
  find((id, now) => {
    const [one, two] = [read(id), read(now)];
    return !(one.name && two.name) && one.size !== '' && one.size === two.size;
  });
  return found;
}

/** The displays with this one as the operator's own. A projector may be the system's main one. */
export function withDesk(displays: readonly DetectedDisplay[], id: string): readonly DetectedDisplay[] {
  const desk = idsOf(displays).findIndex((one) => isSameDisplay(one, id));
  if (desk < 0) return displays;
  return displays.map((display, index) => ({
    ...display,
    isPrimary: index === desk,
    ...(display.isPrimary && index !== desk && { isMain: true }),
  }));
}

type Point = { readonly x: number; readonly y: number };

export const displayAt = (displays: readonly DetectedDisplay[], { x, y }: Point): DetectedDisplay | undefined =>
  displays.find(({ left, top, width, height }) => x >= left && x < left + width && y >= top && y < top + height);

export function displayLabel(display: DetectedDisplay, index: number): string {
  return display.label || `Display ${index + 1}`;
}

/**
 * The first screen that is neither the operator's own nor in use. Operators often have two: the system's main one comes
 * last.
 */
export function freeScreen(displays: readonly DetectedDisplay[], used: readonly (number | undefined)[] = []): number {
  const free = displays.map(({ isPrimary }, index) => !isPrimary && !used.includes(index));
  const best = displays.findIndex(({ isMain }, index) => free[index] && !isMain);
  return best >= 0 ? best : free.indexOf(true);
}

/** The screen that Program goes to when nobody chose one. */
export function projector(displays: readonly DetectedDisplay[]): number {
  const other = freeScreen(displays);
  return other >= 0 ? other : 1;
}
