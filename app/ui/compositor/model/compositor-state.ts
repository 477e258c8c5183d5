import { asRecord } from '../../../shared/record.ts';
import type { KeyframeParameter } from '../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { isLayer } from '../../program/model/layer-check.ts';
import { starterCompositeLayers } from '../../program/model/starter.ts';
import { type NewLayer, newLayerOfKind } from './layer-makers.ts';

/** The composition on the table. Times in seconds. */
export type CompositorState = {
  readonly name: string;
  readonly layers: readonly CompositeLayer[];
  /** Layer mode has the same selection, so a phone can move it elsewhere. */
  readonly selectedLayerId: string;
  /** The layer of this composition that was selected last. */
  readonly lastLayerId: string;
  readonly playing: boolean;
  readonly looping: boolean;
  /** Where the playhead was last put. While the clock runs it has moved on: ask `playheadAt`. */
  readonly time: number;
  /** While the clock runs: when the playhead stood at 0, in milliseconds of the wall clock. */
  readonly origin: number | null;
  readonly length: number;
  readonly snap: number;
  readonly keyframeParameter: KeyframeParameter;
  readonly newLayer: NewLayer;
  readonly layerPickerOpen: boolean;
  /** The camera of layers that name none. */
  readonly activeDeviceId: string;
  readonly motionCategory: string;
  readonly titleCategory: string;
  readonly titleSearch: string;
};

export const initialCompositor: CompositorState = {
  name: 'Sunday Opener',
  layers: starterCompositeLayers,
  selectedLayerId: starterCompositeLayers[2].id,
  lastLayerId: '',
  playing: true,
  looping: true,
  time: 0,
  origin: null,
  length: 40,
  snap: 0.25,
  keyframeParameter: 'opacity',
  newLayer: newLayerOfKind('animated-title'),
  layerPickerOpen: true,
  activeDeviceId: '',
  motionCategory: 'Worship',
  titleCategory: 'All',
  titleSearch: '',
};

export const isNewLayer = (value: unknown): value is NewLayer => isLayer({ id: '', ...asRecord(value) });
