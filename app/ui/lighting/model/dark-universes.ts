import { type CompanionStatus, usbPatchesOf } from '../../../shared/lighting/companion-status.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';

/** Those that have lights, and that neither the network nor an interface carries. In their order. */
export function darkUniverses({ fixtures }: LightingShow, { routes, usb }: CompanionStatus): readonly number[] {
  const carried = new Set([...routes, ...usbPatchesOf(usb)].map(({ universe }) => universe));
  const used = new Set(fixtures.map(({ universe }) => universe));
  return [...used].filter((universe) => !carried.has(universe)).sort((one, other) => one - other);
}
