import { asRecord } from '../../../shared/record.ts';
import type { KeyframeParameter } from '../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { isLayer } from '../../program/model/layer-check.ts';
import { starterCompositeLayers } from '../../program/model/starter.ts';

/** What the next layer starts from. */
export type NewLayer = Omit<CompositeLayer, 'id'>;

/** The composition on the table. Times in seconds. */
export type CompositorState = {
  readonly name: string;
  readonly layers: readonly CompositeLayer[];
  readonly selectedLayerId: string;
  readonly playing: boolean;
  readonly looping: boolean;
  /** Where the playhead rests. While the composition plays it is not kept up to date here. */
  readonly time: number;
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

const newTitle: NewLayer = {
  kind: 'animated-title',
  name: 'Text Layer',
  content: 'Welcome to Worship',
  enabled: true,
  start: 0,
  duration: 10,
  backgroundStyle: 'gradient',
  color: '#f6c85f',
  fontFamily: 'Display',
  fontSize: 70,
  motion: 'fade',
  effect: 'glow',
  opacity: 100,
  scale: 100,
  rotate: 0,
  depth: 18,
  shadow: 74,
  rotateX: 0,
  rotateY: 0,
  layerBlur: 0,
  layerBlend: 'normal',
};

export const initialCompositor: CompositorState = {
  name: 'Sunday Opener',
  layers: starterCompositeLayers,
  selectedLayerId: starterCompositeLayers[2].id,
  playing: true,
  looping: true,
  time: 0,
  length: 40,
  snap: 0.25,
  keyframeParameter: 'opacity',
  newLayer: newTitle,
  layerPickerOpen: true,
  activeDeviceId: '',
  motionCategory: 'Worship',
  titleCategory: 'All',
  titleSearch: '',
};

export const isNewLayer = (value: unknown): value is NewLayer => isLayer({ id: '', ...asRecord(value) });
