import { isWholeWithin } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { DetectedDisplay } from '../../outputs/model/output-channel.ts';
import { areDistinct, withoutControls } from './venue.ts';

/** What a screen of a venue can be assigned to. */
export type ScreenDisplay = {
  readonly id: string;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  /** The operator's own. */
  readonly primary?: boolean;
};

export type PhysicalDisplay = ScreenDisplay & { readonly left: number; readonly top: number };

export const displayModes = ['virtual', 'physical'] as const;
export type DisplayMode = (typeof displayModes)[number];

export const MOST_DISPLAYS = 64;

export const virtualDisplays: readonly ScreenDisplay[] = [1, 2, 3, 4, 5].map((number) => ({
  id: `virtual-${number}`,
  name: `Virtual display ${number}`,
  width: 1920,
  height: 1080,
}));

export const isDisplaySide = isWholeWithin(1, 32_768);
const isDisplayPlace = isWholeWithin(-131_072, 131_072);

/** The id holds place and size: a display that was moved is another one, and has to be assigned again. */
function physicalDisplay({ label, left, top, width, height, isPrimary }: DetectedDisplay): PhysicalDisplay {
  if (typeof isPrimary !== 'boolean') {
    throw new Refusal('The control display cannot be identified safely. No output opened.');
  }
  if (![width, height].every(isDisplaySide) || ![left, top].every(isDisplayPlace)) {
    throw new Refusal('Display geometry is unavailable. Detect displays again.');
  }
  // The cut may leave half a character, which no address can hold.
  const cut = withoutControls(label)
    .slice(0, 60)
    .replace(/\p{Surrogate}/gu, '');
  const name = cut.trim() ? cut : 'Display';
  const id = `physical:${encodeURIComponent(name).slice(0, 100)}:${left}:${top}:${width}:${height}`;
  return { id, name, width, height, left, top, primary: isPrimary };
}

export function normalizeDetectedDisplays(screens: readonly DetectedDisplay[]): readonly PhysicalDisplay[] {
  if (screens.length === 0 || screens.length > MOST_DISPLAYS) throw new Refusal('No usable displays were detected.');
  const displays = screens.map(physicalDisplay);
  if (!areDistinct(displays.map(({ id }) => id))) {
    throw new Refusal('Displays cannot be distinguished. Use the existing output controls.');
  }
  return displays;
}

/** The display that a window may be opened on, or a refusal. */
export function displayToOpenOn(displays: readonly PhysicalDisplay[], id: string | null): PhysicalDisplay {
  const display = displays.find((candidate) => candidate.id === id);
  if (!display) throw new Refusal('Assigned display is missing or changed. Reassign it before opening.');
  if (display.primary) throw new Refusal('The primary control display is protected. Choose another display.');
  return display;
}
