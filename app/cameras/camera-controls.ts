import type { PtzCapabilities, PtzPreset } from '../shared/ptz.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import { text } from './address.ts';
import type { MediaProfile, OnvifClient, PtzNode, Range } from './onvif/client.ts';

/** What a camera tells of itself when it connects. */
export type CameraControls = {
  readonly model: string;
  /** Empty when it tells none. */
  readonly serial: string;
  readonly profiles: readonly MediaProfile[];
  readonly node: PtzNode | undefined;
  readonly capabilities: PtzCapabilities;
  readonly presets: readonly PtzPreset[];
  /** After so long the camera ends a move by itself. Nothing: it would run on for too long to be trusted with one. */
  readonly timeoutMs: number | undefined;
};

export async function readControls(client: OnvifClient): Promise<CameraControls> {
  const { hasPtz, profiles } = await client.connect();
  const { manufacturer, model, serialNumber } = await client.deviceInformation();
  const profile = profiles.find(({ ptz }) => ptz);
  if (!hasPtz || !profile?.ptz) {
    throw new Refusal(
      'This device did not advertise ONVIF PTZ control. Check that ONVIF and PTZ are enabled on the camera.',
    );
  }
  const { ptz } = profile;
  client.profileToken = profile.token;
  const nodes = await client.nodes().catch(() => []);
  const node = nodes.find(({ token }) => token === ptz.node) ?? nodes[0];
  const presets = await client.presets().catch(() => undefined);
  const timeoutMs = await client.timeoutRange(ptz.token).then(moveTimeout, () => 1000);
  const isSafe = timeoutMs !== undefined;
  const capabilities = {
    panTilt: isSafe && (!!node?.panTilt || ptz.panTilt),
    zoom: isSafe && (!!node?.zoom || ptz.zoom),
    home: node?.home === true,
    presets: !!presets && (!node || node.mostPresets > 0),
  };
  const named = text([manufacturer, model].filter(Boolean).join(' '));
  const serial = text(serialNumber);
  return { model: named, serial, profiles, node, capabilities, presets: cleanPresets(presets ?? []), timeoutMs };
}

function durationMs(duration: string): number | undefined {
  const parts = duration.match(/^PT(?:(\d+(?:\.\d+)?)H)?(?:(\d+(?:\.\d+)?)M)?(?:(\d+(?:\.\d+)?)S)?$/);
  if (!parts) return;
  const [, hours = 0, minutes = 0, seconds = 0] = parts;
  return Math.round(1000 * (3600 * Number(hours) + 60 * Number(minutes) + Number(seconds)));
}

export function moveTimeout(range: { readonly min: string; readonly max: string }): number | undefined {
  const [min, max] = [durationMs(range.min) ?? 0, durationMs(range.max) ?? 2000];
  return min > 2000 || max < 100 || min > max ? undefined : Math.max(100, min, Math.min(1000, max));
}

export function cleanPresets(presets: Awaited<ReturnType<OnvifClient['presets']>>): readonly PtzPreset[] {
  return presets
    .slice(0, 128)
    .filter(({ token }) => token.length <= 256)
    .map(({ token, name }) => ({ token, name: text(name) || 'Saved position' }));
}

/** A speed from -1 to 1 in the camera's own range. */
export function velocity(value: unknown = 0, { min, max }: Range = { min: -1, max: 1 }): number {
  refuseUnless(typeof value === 'number' && Math.abs(value) <= 1, 'Invalid camera speed.');
  return value * (value < 0 ? Math.abs(Math.min(0, min)) : Math.max(0, max));
}
