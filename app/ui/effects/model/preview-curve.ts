/*
 * Turns an effect's sketch and values into a line of heights that an editor can draw. The sketch's
 * view picks a frame, which holds the caption and labels and knows how to turn the sketch's own
 * numbers into heights. Bypassed, the frame's own resting line is drawn and the sketch isn't
 * asked.
 */
import { clamp } from '../../../shared/clamp.ts';
import type { EffectValues } from './builtin-insert.ts';
import type { EffectSketch, SketchView } from './effect-sketch.ts';

export const PREVIEW_POINTS = 256;

export type PreviewCurve = {
  readonly caption: string;
  /** Five, evenly across. */
  readonly labels: readonly string[];
  /** From 0 at the top to 1. */
  readonly line: readonly number[];
  /** Where the line would run if nothing were changed: its heights at both ends. Only where heights are levels. */
  readonly reference?: readonly [left: number, right: number];
};

/** The height at a place across, both from 0 to 1. */
type Height = (across: number) => number;

type Frame = Omit<PreviewCurve, 'line'> & {
  readonly heightOf: (line: (at: number) => number) => Height;
  readonly bypassed: Height;
};

const shares = ['0%', '25', '50', '75', '100%'];
/**
 * Across runs from −60 to 0 dB, while the height covers 72 dB, which leaves 12 above 0 dB. An
 * unchanged −60 dB lies at 1, an unchanged 0 dB at 1 − 60 / 72 ≈ 0.167, and 12 dB more reaches 0.
 */
const levelHeight = (across: number, change: number): number => 1 - (60 * across + change) / 72;

const levels: Frame = {
  caption: 'Static input / output',
  labels: shares,
  heightOf: (changeOf) => (across) => levelHeight(across, changeOf(60 * across - 60)),
  bypassed: () => 0.5,
  reference: [levelHeight(0, 0), levelHeight(1, 0)],
};
const wave: Frame = {
  caption: 'Modulation / stereo shape',
  labels: shares,
  heightOf: (line) => line,
  bypassed: () => 0.5,
};
const tail: Frame = { ...wave, caption: 'Tail / repeat shape' };

const frames: Readonly<Record<SketchView, Frame>> = {
  levels,
  decibels: {
    ...levels,
    labels: ['−60 dB', '−45', '−30', '−15', '0 dB'],
    bypassed: (across) => levelHeight(across, 0),
  },
  transfer: {
    caption: 'Transfer shape',
    labels: shares,
    // Samples run from −1 to 1 on both axes. A shape that changes nothing goes from 0.9 to 0.1,
    // just as the bypassed line does.
    heightOf: (shape) => (across) => 0.5 - 0.4 * shape(2 * across - 1),
    bypassed: (across) => 0.9 - 0.8 * across,
    reference: [0.9, 0.1],
  },
  room: { ...tail, labels: ['0 s', '1.5', '3', '4.5', '6 s'] },
  echoes: { ...tail, labels: ['0 s', '0.5', '1', '1.5', '2 s'] },
  wave,
};

export type CurveSketch = Extract<EffectSketch<EffectValues>, { view: SketchView }>;

export function previewCurve(sketch: CurveSketch, values: EffectValues, bypass: boolean): PreviewCurve {
  const { heightOf, bypassed, ...frame } = frames[sketch.view];
  const height = bypass ? bypassed : heightOf((at) => sketch.line(values, at));
  // Divided by one less than the count, so the last point falls exactly on 1. The clamp keeps
  // extreme heights inside the frame.
  const line = Array.from({ length: PREVIEW_POINTS }, (_, point) =>
    clamp(height(point / (PREVIEW_POINTS - 1)), 0.03, 0.97),
  );
  return { ...frame, line };
}
