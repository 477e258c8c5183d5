/*
 * Answers lookups in the instrument catalog and converts between what a player sees and what a
 * synth needs: slider positions to hertz and back, MIDI pitches to names and frequencies. Apart
 * from constant tables, these are pure functions.
 */
import type { StarterSound } from '../../../shared/starter-pack.ts';
import type { SongTrack, VoiceSettings } from './arrangement.ts';
import { type InstrumentPreset, instrumentCatalog } from './instrument-catalog.ts';

/**
 * An unknown id silently gives the first preset; where that matters, ask `isInstrumentId` first.
 */
export const findInstrument = (id: string): InstrumentPreset =>
  instrumentCatalog.find((preset) => preset.id === id) ?? instrumentCatalog[0];

export const isInstrumentId = (value: unknown): value is string => instrumentCatalog.some(({ id }) => id === value);

export const instrumentFamilies: readonly string[] = [...new Set(instrumentCatalog.map(({ family }) => family))];

export const instrumentNameOf = ({ plugin, instrument }: SongTrack): string =>
  plugin?.name ?? findInstrument(instrument).name;

export const voiceRanges: Readonly<Record<keyof VoiceSettings, readonly [least: number, most: number]>> = {
  attack: [0.001, 3],
  decay: [0.01, 5],
  sustain: [0, 1],
  release: [0.01, 5],
  tone: [0, 1],
  detune: [0, 50],
};

/**
 * Squaring gives the low frequencies more of the slider's way: 0 is 100 Hz, 0.5 is 4100 Hz and 1
 * is 16,100 Hz.
 */
export const toneToHz = (tone: number): number => 100 + tone ** 2 * 16_000;

/** Where the sliders stand while the track has changed nothing. */
export function voiceOf({ attack, decay, sustain, release, tone }: InstrumentPreset): Required<VoiceSettings> {
  // The inverse of `toneToHz`, so the two must change together: 4100 Hz gives 0.5. A preset's tone
  // below 100 would make the root NaN.
  return { attack, decay, sustain, release, tone: Math.sqrt((tone - 100) / 16_000), detune: 0 };
}

/** `pitch` is its General MIDI note, `sample` its starter sound. */
export type DrumPad = { readonly pitch: number; readonly name: string; readonly sample: StarterSound };

export const drumPadMap: readonly DrumPad[] = [
  { pitch: 36, name: 'Kick', sample: 'kick' },
  { pitch: 38, name: 'Snare', sample: 'snare' },
  { pitch: 42, name: 'Closed hat', sample: 'hat' },
  { pitch: 46, name: 'Open hat', sample: 'open-hat' },
  { pitch: 39, name: 'Clap', sample: 'clap' },
  { pitch: 45, name: 'Low tom', sample: 'tom' },
  { pitch: 70, name: 'Shaker', sample: 'shaker' },
  { pitch: 49, name: 'Cymbal', sample: 'cymbal' },
];

const pitchClasses = ['C', 'C♯', 'D', 'D♯', 'E', 'F', 'F♯', 'G', 'G♯', 'A', 'A♯', 'B'];

/**
 * 61 % 12 is 1, hence `C♯`. A fractional pitch finds no entry and gives an empty text.
 */
export const pitchClassOf = (pitch: number): string => pitchClasses[pitch % 12] ?? '';
export const isBlackKey = (pitch: number): boolean => pitchClassOf(pitch).endsWith('♯');
/** 60 is `C4`. */
export const pitchName = (pitch: number): string => `${pitchClassOf(pitch)}${Math.floor(pitch / 12) - 1}`;
/**
 * Equal temperament around A4: 69 gives 440 Hz, and an octave more, 81, gives 880.
 */
export const frequencyOf = (pitch: number): number => 440 * 2 ** ((pitch - 69) / 12);
