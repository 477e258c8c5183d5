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

/** Tells screens of the same make apart, and changes when one is moved. */
export function displayIdFor({ left, top, width, height }: DetectedDisplay, index: number): string {
  return `display-${index + 1}-${left}-${top}-${width}-${height}`;
}

/** Whether both name a display of the same place and size. Its number changes when another one comes or goes. */
export function isSamePlace(id: string, other: string): boolean {
  const placeOf = (one: string) => one.replace(/^display-\d+-/, '');
  return placeOf(id) === placeOf(other);
}

export function displayLabel(display: DetectedDisplay, index: number): string {
  return display.label || `Display ${index + 1}`;
}

/** The screen that Program goes to when nobody chose one: the first that is not the operator's own. */
export function projector(
  displays: readonly DetectedDisplay[],
): { readonly id: string; readonly label: string } | undefined {
  const other = displays.findIndex((display) => !display.isPrimary);
  const index = other >= 0 ? other : 1;
  const display = displays[index];
  return display && { id: displayIdFor(display, index), label: displayLabel(display, index) };
}
