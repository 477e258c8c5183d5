import {
  type CompanionStatus,
  type DmxRoute,
  isUsable,
  usbPatchesOf,
} from '../../../shared/lighting/companion-status.ts';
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

const isLoopback = (address: string): boolean => address.startsWith('127.');

/** From or to the loopback alone, nobody hears it. At both ends, a receiver with an address of its own is meant. */
const isHeard = ({ interface: from, destination }: DmxRoute, interfaces: readonly string[]): boolean =>
  !interfaces.includes(destination) && isLoopback(from) === isLoopback(destination);

/** Those that are carried, though to this computer alone: a new route begins like that. */
export function unheardUniverses(show: LightingShow, status: CompanionStatus): readonly number[] {
  const dark = darkUniverses(show, status);
  const routes = status.routes.filter((route) => isHeard(route, status.interfaces));
  return darkUniverses(show, { ...status, routes }).filter((universe) => !dark.includes(universe));
}
