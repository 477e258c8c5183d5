import {
  growingAs,
  isAnyRecord,
  isAnything,
  isFlag,
  isListOf,
  isNumber,
  isOneOf,
  isRecordOf,
  isText,
  isTextUpTo,
  passes,
} from '../../../shared/check.ts';
import { asRecord, isRecord, type Loose } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { renewed } from '../../../shared/renewal.ts';
import { isVst3Insert, validateVst3Chains } from '../../../shared/vst3-chains.ts';
import { isInsertFrame, validateBuiltinChains } from '../../effects/model/builtin-insert.ts';
import { type AudioChannel, defaultAudioChannel, isAudioChannel } from './channel.ts';
import { type AudioMaster, defaultAudioMaster, isAudioMaster } from './master.ts';
import type { StripEffects } from './mixer-state.ts';

/** How a strip sounds. Never its input, name or routes, nor whether it is open. */
const stripSettingKeys: readonly string[] = [
  ...['gain', 'fader', 'pan', 'hpf', 'phase', 'auxSend', 'eq', 'compressor', 'gate', 'deEsser', 'color', 'icon'],
  ...['limiter', 'loudnessTarget', 'softClip'],
];

export type ChannelStripPreset = StripEffects & {
  readonly version: 1;
  readonly id: string;
  readonly name: string;
  readonly scope: 'channel' | 'master';
  readonly settings: Loose;
};

export const scopeOf = (stripId: string): ChannelStripPreset['scope'] => (stripId === 'master' ? 'master' : 'channel');

const pickStripSettings = (source: Loose): Loose =>
  Object.fromEntries(stripSettingKeys.filter((key) => Object.hasOwn(source, key)).map((key) => [key, source[key]]));

/** Takes only what such a strip has: a channel gets no limiter. */
export const withStripSettings = <T extends AudioChannel | AudioMaster>(strip: T, settings: Loose): T => ({
  ...strip,
  ...Object.fromEntries(Object.entries(settings).filter(([key]) => Object.hasOwn(strip, key))),
});

export function captureStripPreset(
  id: string,
  name: string,
  source: AudioChannel | AudioMaster,
  effects: StripEffects,
): ChannelStripPreset {
  const scope = 'id' in source ? 'channel' : 'master';
  const preset = { version: 1, id, name: name.trim(), scope, settings: pickStripSettings(source), ...effects };
  validateStripPreset(preset);
  return preset;
}

/** Of a strip that has nothing but effects. Put on another, it leaves the rest as it is. */
export function captureEffectsPreset(
  id: string,
  name: string,
  scope: ChannelStripPreset['scope'],
  effects: Pick<StripEffects, 'builtin' | 'vst'>,
): ChannelStripPreset {
  const preset = { version: 1, id, name: name.trim(), scope, settings: {}, eqBypass: false, ...effects } as const;
  validateStripPreset(preset);
  return preset;
}

/** What every record of the two libraries begins with. */
export const isLibraryRecord = ({ version, id, name }: Loose): boolean =>
  version === 1 && isText(id) && id !== '' && isTextUpTo(120)(name) && name.trim() !== '';

function isPlain(value: unknown): boolean {
  if (Array.isArray(value)) return value.every(isPlain);
  if (!isRecord(value)) return isNumber(value) || isFlag(value) || isText(value);
  return Object.entries(value).every(
    ([key, member]) => !['__proto__', 'constructor', 'prototype'].includes(key) && isPlain(member),
  );
}

const isPresetFrame = isRecordOf<ChannelStripPreset>({
  version: isOneOf([1]),
  id: isText,
  name: isText,
  scope: isOneOf(['channel', 'master']),
  settings: isAnyRecord,
  eqBypass: isFlag,
  builtin: growingAs(isAnything, isListOf(isInsertFrame)),
  vst: growingAs(isAnything, isListOf(isVst3Insert)),
});

/** Its settings have grown with the strips. Those that it lacks altogether, the strip has that it is put on. */
function renewPreset(old: unknown): unknown {
  const preset = renewed(isPresetFrame, old);
  if (!isRecord(preset) || !isRecord(preset.settings)) return preset;
  const { settings, scope } = preset;
  const whole = asRecord(renewed(scope === 'master' ? isAudioMaster : isAudioChannel, settings));
  return { ...preset, settings: Object.fromEntries(Object.keys(settings).map((key) => [key, whole[key]])) };
}

export function validateStripPreset(value: unknown): asserts value is ChannelStripPreset {
  const { scope, eqBypass, settings, builtin, vst } = asRecord(value);
  refuseUnless(
    isLibraryRecord(asRecord(value)) &&
      (scope === 'channel' || scope === 'master') &&
      isFlag(eqBypass) &&
      isRecord(settings) &&
      Object.keys(settings).every((key) => stripSettingKeys.includes(key)),
    'Invalid channel strip preset',
  );
  const fits =
    scope === 'master'
      ? isAudioMaster(withStripSettings(defaultAudioMaster, settings))
      : isAudioChannel(withStripSettings(defaultAudioChannel(0), settings));
  refuseUnless(isPlain(settings) && fits, 'Invalid channel strip settings');
  validateBuiltinChains({ strip: builtin });
  validateVst3Chains({ strip: vst });
}

export const isStripPreset = passes<ChannelStripPreset>(validateStripPreset, { renew: renewPreset });
