import type { OutputWindowLayout } from '../../../shared/bridge.ts';

/**
 * What the console and its output pages say to each other. Each page runs in a process of its own, so that a busy
 * console can't stop it: no window handle reaches across, only messages do.
 */
export const OUTPUT_TALK = 'corvellan-output-windows';

export type Standing = Pick<OutputWindowLayout, 'bounds' | 'fullscreen'>;

/** To the page with that address. It answers with where it stands then, unless it is to close. */
export type ToOutput = { readonly to: string; readonly place?: Standing; readonly close?: true };

/** A page says this when it opens, and as an answer. */
export type FromOutput = { readonly from: string; readonly standing: Standing };
