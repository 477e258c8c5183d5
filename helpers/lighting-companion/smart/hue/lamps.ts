import { clamp } from '../../../../app/shared/clamp.ts';
import {
  MOST_SMART_LIGHTS,
  type SmartColor,
  type SmartLightState,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { isIntegerInRange, isSafeId } from '../../../../app/shared/lighting/values.ts';
import { asRecord, isRecord, type Loose } from '../../../../app/shared/record.ts';
import { ownName } from '../lan.ts';

export type HueLamp = {
  /** Safe in a path. */
  readonly id: string;
  readonly name: string;
  readonly reachable: boolean;
  readonly dims: boolean;
  readonly hasColor: boolean;
  /** A million by kelvin. */
  readonly mirek: readonly [least: number, most: number] | undefined;
};

/** From the bridge's lists of lights and of radio links, which name the same device as their owner. */
export function lampsOf(lights: readonly Loose[], links: readonly Loose[]): HueLamp[] {
  const ownerOf = ({ owner }: Loose) => asRecord(owner).rid;
  const linked = new Set(links.filter(({ status }) => status === 'connected').map(ownerOf));
  return lights.slice(0, MOST_SMART_LIGHTS).flatMap((light) => {
    const { id, metadata, dimming, color, color_temperature: white } = light;
    if (!isSafeId(id)) return [];
    const { mirek_minimum: least, mirek_maximum: most } = asRecord(asRecord(white).mirek_schema);
    return {
      id,
      name: ownName(asRecord(metadata).name) || 'Hue light',
      reachable: linked.has(ownerOf(light)),
      dims: isRecord(dimming),
      hasColor: isRecord(color),
      mirek: isIntegerInRange(least, 1, 1000) && isIntegerInRange(most, least, 1000) ? [least, most] : undefined,
    };
  });
}

/** Only what the lamp has: the bridge answers anything else with an error, and so a level for a lamp that is off. */
export function commandFor(
  lamp: HueLamp,
  { on, brightness, color, kelvin }: SmartLightState,
  duration: number,
): object {
  const switching = { on: { on }, dynamics: { duration } };
  if (!on) return switching;
  const xy = color && lamp.hasColor && chromaticityOf(color);
  const mirek = kelvin && lamp.mirek && clamp(Math.round(1_000_000 / kelvin), ...lamp.mirek);
  return {
    ...switching,
    ...(lamp.dims && { dimming: { brightness: Math.round(brightness * 10_000) / 100 } }),
    ...(xy && { color: { xy } }),
    ...(mirek && { color_temperature: { mirek } }),
  };
}

/** From sRGB to CIE 1931. Black has none. */
function chromaticityOf({ red, green, blue }: SmartColor): { x: number; y: number } | undefined {
  const linear = (part: number) => (part > 0.04045 ? ((part + 0.055) / 1.055) ** 2.4 : part / 12.92);
  const mix = (r: number, g: number, b: number) => r * linear(red) + g * linear(green) + b * linear(blue);
  const [x, y, z] = [mix(0.4124, 0.3576, 0.1805), mix(0.2126, 0.7152, 0.0722), mix(0.0193, 0.1192, 0.9505)];
  const sum = x + y + z;
  return sum > 0 ? { x: Number((x / sum).toFixed(4)), y: Number((y / sum).toFixed(4)) } : undefined;
}
