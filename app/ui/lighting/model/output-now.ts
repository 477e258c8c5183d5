import type { CompanionStatus } from '../../../shared/lighting/companion-status.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';
import { darkUniverses } from './dark-universes.ts';

export type OutputNow = { readonly isOn: boolean; readonly text: string; readonly tone: 'live' | 'warn' | 'plain' };

/** What leaves on the wire. Whatever speaks of output asks here, so no two places say the opposite. */
export function outputNow(show: LightingShow, status: CompanionStatus | undefined, isWanted: boolean): OutputNow {
  if (status?.usbChannelTest?.active) return { isOn: false, text: 'Physical USB channel test active', tone: 'live' };
  const dark = status ? darkUniverses(show, status) : [];
  const reachesLights = show.fixtures.length === 0 || show.fixtures.some(({ universe }) => !dark.includes(universe));
  if (status?.armed && reachesLights)
    return dark.length > 0
      ? { isOn: true, text: `DMX output on / not universe ${dark.join(', ')}`, tone: 'warn' }
      : { isOn: true, text: 'DMX output on', tone: 'live' };
  return { isOn: false, text: isWanted ? 'Output waiting for interface / show' : 'DMX output off', tone: 'plain' };
}
