import type { FixtureAttribute } from './attributes.ts';
import { type FadeCurve, writtenFadeCurve } from './fade.ts';
import { mergeLooks } from './looks.ts';
import { type FixtureProfile, profileHasAttribute } from './profiles.ts';
import type { LightingLook } from './show.ts';
import { pick } from './values.ts';

export type LightingCue = {
  readonly id: string;
  readonly number: string;
  readonly name: string;
  readonly sceneId: string;
  readonly fadeMs: number;
  readonly fadeCurve?: FadeCurve;
  /** From GO to the start of the fade. */
  readonly delayMs: number;
  /** From the end of the fade to the next cue; without one, the list waits for the operator. */
  readonly followMs: number | null;
  /** In a tracking list: starts from an empty look. */
  readonly block: boolean;
};

export type LightingCueList = {
  readonly id: string;
  readonly name: string;
  /** Each cue adds to the look of those before it. */
  readonly tracking: boolean;
  readonly loop?: boolean;
  readonly cues: readonly LightingCue[];
};

export type LightingPalette = { readonly id: string; readonly name: string; readonly look: LightingLook };

export const effectWaveforms = ['sine', 'triangle', 'chase', 'rainbow', 'circle', 'figure-eight', 'fan'] as const;
export type EffectWaveform = (typeof effectWaveforms)[number];

export type LightingEffect = {
  readonly id: string;
  readonly name: string;
  /** In the order of the spread. */
  readonly fixtureIds: readonly string[];
  readonly attribute: FixtureAttribute;
  readonly waveform: EffectWaveform;
  /** Cycles a minute. */
  readonly bpm: number;
  readonly low: number;
  readonly high: number;
  /** The part of a cycle over which the fixtures' phases are spread. */
  readonly spread: number;
  readonly reverse: boolean;
};

export const midiActionKinds = [
  'scene',
  'effect',
  'master',
  'speed',
  'go',
  'back',
  'pause',
  'release',
  'blackout',
  'restore',
  'tap',
] as const;

export type LightingMidiBinding = {
  readonly id: string;
  /** Empty for any device. */
  readonly deviceId: string;
  readonly deviceName: string;
  /** 0 for any channel. */
  readonly channel: number;
  readonly type: 'note' | 'cc';
  readonly number: number;
  /** Only scenes and effects have a target. */
  readonly action: { readonly kind: (typeof midiActionKinds)[number]; readonly target?: string };
  readonly min: number;
  readonly max: number;
  readonly debounceMs: number;
};

export type MediaTimelineMarker = {
  readonly id: string;
  /** Seconds of media time. */
  readonly time: number;
  readonly sceneId: string;
  readonly name: string;
};

export type ShowCollections = {
  readonly cueLists: readonly LightingCueList[];
  readonly palettes: readonly LightingPalette[];
  readonly effects: readonly LightingEffect[];
  readonly midiBindings: readonly LightingMidiBinding[];
  readonly timeline: readonly MediaTimelineMarker[];
};

/** The channels that a waveform drives whatever its effect's attribute is. */
export function waveformAttributes(waveform: EffectWaveform): readonly FixtureAttribute[] {
  if (waveform === 'rainbow') return ['red', 'green', 'blue'];
  return waveform === 'circle' || waveform === 'figure-eight' || waveform === 'fan' ? ['pan', 'tilt'] : [];
}

export function profileCanPlay(profile: FixtureProfile, waveform: EffectWaveform): boolean {
  return waveformAttributes(waveform).every((attribute) => profileHasAttribute(profile, attribute));
}

const normalizeCue = (cue: LightingCue): LightingCue => ({
  ...pick(cue, 'id', 'number', 'name', 'sceneId', 'fadeMs'),
  ...writtenFadeCurve(cue.fadeCurve),
  ...pick(cue, 'delayMs', 'followMs', 'block'),
});

function normalizeBinding(binding: LightingMidiBinding): LightingMidiBinding {
  const { kind } = binding.action;
  return {
    ...pick(binding, 'id', 'deviceId', 'deviceName', 'channel', 'type', 'number'),
    action: kind === 'scene' || kind === 'effect' ? pick(binding.action, 'kind', 'target') : { kind },
    ...pick(binding, 'min', 'max', 'debounceMs'),
  };
}

export function normalizeShowCollections(show: Partial<ShowCollections>): ShowCollections {
  const { cueLists = [], palettes = [], effects = [], midiBindings = [], timeline = [] } = show;
  return {
    cueLists: cueLists.map((list) => ({
      ...pick(list, 'id', 'name', 'tracking', 'loop'),
      cues: list.cues.map(normalizeCue),
    })),
    palettes: palettes.map(({ id, name, look }) => ({ id, name, look: mergeLooks(look) })),
    effects: effects.map((effect) => ({
      ...pick(effect, 'id', 'name'),
      fixtureIds: [...effect.fixtureIds],
      ...pick(effect, 'attribute', 'waveform', 'bpm', 'low', 'high', 'spread', 'reverse'),
    })),
    midiBindings: midiBindings.map(normalizeBinding),
    timeline: timeline
      .map((marker) => pick(marker, 'id', 'time', 'sceneId', 'name'))
      .sort((a, b) => a.time - b.time || a.id.localeCompare(b.id)),
  };
}
