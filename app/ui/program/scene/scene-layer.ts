import type { ColorGrade } from '../../video/model/color-grade.ts';
import type { Treatment } from '../../video/model/treatment.ts';
import type { Filter } from '../model/filter.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { LayerBlend } from '../model/layer-choices.ts';
import type { Size } from '../model/layer-media.ts';
import type { Fade } from '../model/motion.ts';
import type { ProceduralParams } from '../model/procedural.ts';
import type { ImageLook, Look } from './look.ts';
import type { Lean, Matrix } from './matrix.ts';

/** One layer as it stands on the picture at one moment. Painters place its parts and ask nothing more. */
export type SceneLayer = {
  readonly kind: 'layer';
  readonly id: string;
  /** Its time isn't now: only who edits it sees it, dimmed, and nothing else looks different for it. */
  readonly isAway?: true;
  readonly box: Size;
  readonly matrix: Matrix;
  /** How it mixes with what lies behind; `normal` where nothing does. */
  readonly blend: LayerBlend;
  /** `null` too where nothing lies behind that a blur would change. */
  readonly glass: Glass | null;
  /** From the back to the front. */
  readonly parts: readonly LayerPart[];
};

/** Blurs what lies behind a layer. */
export type Glass = {
  readonly radius: number;
  readonly opacity: number;
  /** What the glass is cut to fit; `null`: the whole box. */
  readonly look: Look | null;
  readonly size: Size;
  readonly lean: Lean | null;
};

/** Something in the box of a layer: its picture, a light over it, or one of the particles in the light. */
export type LayerPart = {
  readonly key: string;
  readonly content: Painted | Live;
  readonly size: Size;
  /** Where its centre stands in the layer's box. */
  readonly x: number;
  readonly y: number;
  readonly turn: number;
  readonly scale: number;
  readonly opacity: number;
  /** Ends at the edge of the box. */
  readonly clipped: boolean;
};

/** Painted once, and again when it changes. */
export type Painted = {
  readonly kind: 'painted';
  readonly look: Look;
  readonly filters: readonly Filter[];
  readonly lean: Lean | null;
  readonly fade?: Fade;
  readonly finish?: Finish;
  /** Only where it changes anything. */
  readonly grade?: ColorGrade;
};

/** What keyframes change with each frame. It is done to the finished painting, which can so be kept. */
export type Finish = { readonly blur: number; readonly lean: Lean | null };

/** A picture that moves by itself. */
export type Live = {
  readonly kind: 'live';
  readonly layerId: string;
  readonly fit: NonNullable<CompositeLayer['imageFit']>;
  readonly filters: readonly Filter[];
  readonly lean: Lean | null;
  readonly source: LiveSource;
  readonly treatment?: Treatment;
  /** Shows while the picture is missing. */
  readonly placeholder: Painted | null;
};

export type LiveSource = VideoSource | CameraSource | ShaderSource | WebSource | GifSource;

export type VideoSource = {
  readonly type: 'video';
  readonly address: string;
  readonly playing: boolean;
  /** Stands in for a film that has no frame yet; `null` where none ships with it. */
  readonly poster: string | null;
  /** It begins again at its end. Else it rests on its last frame. */
  readonly repeats: boolean;
  /** Seconds of the file, between which it plays. */
  readonly from: number;
  readonly to: number;
  /** Where it should stand now; `null`: it runs by itself. */
  readonly position: number | null;
};

export type CameraSource = {
  readonly type: 'camera';
  readonly deviceId: string;
  /** The id under which windows share a screen capture. */
  readonly captureId: string;
  /** Until a network camera has sent its first picture, it shows words for the operator: no audience reads them. */
  readonly isWordless?: boolean;
};

export type ShaderSource = {
  readonly type: 'shader';
  readonly style: number;
  readonly params: ProceduralParams;
  /** When its clock began, in milliseconds. */
  readonly since: number;
  /** `null` while it runs; else the seconds at which it stands. */
  readonly still: number | null;
};

export type WebSource = { readonly type: 'web'; readonly url: string };

/** An image that moves. Its picture fills the box: it is fitted and masked already. */
export type GifSource = { readonly type: 'gif'; readonly url: string; readonly look: ImageLook; readonly box: Size };
