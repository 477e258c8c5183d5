// A bulb's state is a handful of numbered data points. Which number means what depends on its generation.
import { clamp } from '../../../../app/shared/clamp.ts';
import { hexColor, parseHexColor, type Rgb } from '../../../../app/shared/hex-color.ts';
import type { GeeniLight, GeeniLightState, TuyaProfile } from '../../../../app/shared/lighting/smart-lights.ts';
import type { Loose } from '../../../../app/shared/record.ts';
import { refuseUnless } from '../../../../app/shared/refusal.ts';

/** Degrees, and two shares from 0 to 1. */
type Hsv = readonly [hue: number, saturation: number, value: number];

/**
 * `on`, `brightness`, `mode`, `temperature` and `colour.point` are numbers of data points, while
 * `dimmest` and `full` are raw values within them. A generation without a given point leaves that
 * field out.
 */
export type Profile = {
  readonly on: number;
  readonly brightness: number;
  /**
   * The raw brightness that stands for a share of 0. A bulb that is on is never sent less.
   */
  readonly dimmest: number;
  /** Of brightness, temperature, saturation and value alike. */
  readonly full: number;
  readonly mode?: number;
  readonly temperature?: number;
  /**
   * `pattern` must capture hue, saturation and value in this order, as hexadecimal digits, because
   * `shownColour` reads the groups by position.
   */
  readonly colour?: { readonly point: number; readonly pattern: RegExp; readonly write: (hsv: Hsv) => string };
};

/**
 * Pads but never cuts: 120 in four digits is "0078", and a value too large for its digits would
 * shift the fields after it.
 */
const hex = (value: number, digits: number) => Math.round(value).toString(16).padStart(digits, '0');

const profiles: Readonly<Record<Exclude<TuyaProfile, 'auto'>, Profile>> = {
  A: {
    on: 1,
    mode: 2,
    brightness: 3,
    temperature: 4,
    dimmest: 25,
    full: 255,
    colour: {
      point: 5,
      pattern: /^[0-9a-f]{6}([0-9a-f]{4})([0-9a-f]{2})([0-9a-f]{2})$/i,
      // The colour comes twice, as RGB and as HSV. Full green, [120, 1, 1], gives "00ff00",
      // "0078", "ff" and "ff"; reading it back uses only the HSV part.
      write: ([h, s, v]) => hexColor(rgbOf([h, s, v])).slice(1) + hex(h, 4) + hex(s * 255, 2) + hex(v * 255, 2),
    },
  },
  B: {
    on: 20,
    mode: 21,
    brightness: 22,
    temperature: 23,
    dimmest: 10,
    full: 1000,
    colour: {
      point: 24,
      pattern: /^([0-9a-f]{4})([0-9a-f]{4})([0-9a-f]{4})$/i,
      // Here full green is "0078", "03e8" and "03e8", since both shares run to 1000.
      write: ([h, s, v]) => hex(h, 4) + hex(s * 1000, 4) + hex(v * 1000, 4),
    },
  },
  C: { on: 1, brightness: 2, dimmest: 25, full: 255 },
};

/** A plug or a fan answers in the same protocol, and must not be taken for a lamp. */
export function profileOf(points: Loose, chosen: TuyaProfile): Profile {
  // The order matters: point 20 settles B first, and then the type of point 2 separates A, where
  // it is the mode, from C, where it is the brightness.
  const detected = 20 in points ? 'B' : typeof points[2] === 'string' ? 'A' : 'C';
  // A chosen profile is checked as well as a detected one. A device that reports only {1: true} is
  // detected as C and then refused, because it has no number at point 2.
  const profile = profiles[chosen === 'auto' ? detected : chosen];
  refuseUnless(
    typeof points[profile.on] === 'boolean' && (profile !== profiles.C || typeof points[2] === 'number'),
    'That device is no bulb of a known profile.',
  );
  return profile;
}

const has = (points: Loose, point: number | undefined): point is number => point !== undefined && point in points;

export const capabilitiesOf = (profile: Profile, points: Loose): GeeniLight['capabilities'] => ({
  color: has(points, profile.colour?.point),
  temperature: has(points, profile.temperature),
});

export function stateOf(profile: Profile, points: Loose): GeeniLightState {
  const { brightness, temperature, dimmest, full } = profile;
  const on = points[profile.on] === true;
  const shown = shownColour(profile, points);
  // The HSV value is reported as the brightness, so the colour itself is given at full value.
  // Otherwise dimming would count twice.
  if (shown) return { on, brightness: shown[2], color: hexColor(rgbOf([shown[0], shown[1], 1])) };
  return {
    on,
    brightness: share(points[brightness], dimmest, full),
    ...(has(points, temperature) && { temperature: share(points[temperature], 0, full) }),
  };
}

/** What to set, of the points that the bulb has. Without a colour or a temperature it keeps the one that it shows. */
export function pointsFor(profile: Profile, points: Loose, state: GeeniLightState): Loose {
  const { on, mode, brightness, temperature, colour, dimmest, full } = profile;
  // Many bulbs switch themselves on when they are given a level.
  if (!state.on) return { [on]: false };

  const picked = has(points, colour?.point) ? parseHexColor(state.color ?? '') : undefined;
  const isWhiteAsked = state.temperature !== undefined && has(points, temperature);
  // A colour that can be shown wins over a temperature. With neither, the present tint is kept, so
  // a change of brightness alone doesn't turn a coloured bulb white.
  const tint = picked ? hsvOf(picked) : isWhiteAsked ? undefined : shownColour(profile, points);
  const wanted: Record<number, unknown> = { [on]: true };
  if (has(points, mode)) wanted[mode] = tint ? 'colour' : 'white';
  // In colour mode the level travels inside the colour, so the picked colour's own value is
  // dropped and the brightness point is left alone.
  if (tint && colour) wanted[colour.point] = colour.write([tint[0], tint[1], state.brightness]);
  else {
    // Half brightness on profile A is 25 + 0.5 × 230 = 140. A brightness of 0 gives 25, not off.
    if (has(points, brightness)) wanted[brightness] = Math.round(dimmest + state.brightness * (full - dimmest));
    if (isWhiteAsked) wanted[temperature] = Math.round(state.temperature * full);
  }
  return wanted;
}

/**
 * Undefined means that the bulb shows white, or that its colour text doesn't fit the pattern. Both
 * are then treated as white.
 */
function shownColour({ mode, colour, full }: Profile, points: Loose): Hsv | undefined {
  if (!colour || !has(points, mode) || points[mode] !== 'colour') return undefined;
  const text = points[colour.point];
  const [hue, saturation, value] = ((typeof text === 'string' && text.match(colour.pattern)) || [])
    .slice(1)
    .map((digits) => Number.parseInt(digits, 16));
  return hue === undefined ? undefined : [hue % 360, share(saturation, 0, full), share(value, 0, full)];
}

/**
 * Undoes the scaling of `pointsFor`: 140 on profile A is 115 / 230 = 0.5. A point that is missing
 * or no number counts as full.
 */
const share = (value: unknown, least: number, most: number): number =>
  typeof value === 'number' ? clamp((value - least) / (most - least), 0, 1) : 1;

/**
 * Each part looks at the hue from its own offset on a wheel of six sixths. For hue 60 the sixths
 * are 0, 4 and 2, which gives 255, 255 and 0 at full saturation and value: yellow.
 */
function rgbOf([hue, saturation, value]: Hsv): Rgb {
  const part = (offset: number) => {
    const sixth = (offset + hue / 60) % 6;
    return 255 * value * (1 - saturation * clamp(Math.min(sixth, 4 - sixth), 0, 1));
  };
  return [part(5), part(3), part(1)];
}

function hsvOf([red, green, blue]: Rgb): Hsv {
  const most = Math.max(red, green, blue);
  const spread = most - Math.min(red, green, blue);
  // Greys have no hue, and dividing by their spread would fail. Black ends here too, so `most`
  // isn't 0 below.
  if (spread === 0) return [0, 0, most / 255];
  const sixths =
    most === red ? (green - blue) / spread : most === green ? 2 + (blue - red) / spread : 4 + (red - green) / spread;
  // Reds that lean to blue come out negative: (255, 0, 128) gives about -30 degrees, which becomes
  // 330.
  return [(60 * sixths + 360) % 360, spread / most, most / 255];
}
