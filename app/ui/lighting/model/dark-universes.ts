import { type CompanionStatus, isUsable, usbPatchesOf } from '../../../shared/lighting/companion-status.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';

/** Those that have lights, and that neither the network nor an interface carries at present. In their order. */
export function darkUniverses(
  { fixtures }: LightingShow,
  { routes, interfaces, usb }: CompanionStatus,
): readonly number[] {
  const served = routes.filter((route) => interfaces.includes(route.interface));
  const carried = new Set([...served, ...usbPatchesOf(usb).filter(isUsable)].map(({ universe }) => universe));
  const used = new Set(fixtures.map(({ universe }) => universe));
  return [...used].filter((universe) => !carried.has(universe)).sort((one, other) => one - other);
}
