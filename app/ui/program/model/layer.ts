import type { BackgroundRemovalSettings } from '../../video/model/background-removal.ts';
import type { ColorGrade } from '../../video/model/color-grade.ts';
import type { Lut3D } from '../../video/model/lut.ts';
import type { Keyframe } from './keyframe.ts';
import type { CompositeLayerKind } from './layer-kinds.ts';
import type { ProceduralParams } from './procedural.ts';
import type { QuizState } from './quiz.ts';
import type { ScoreboardState } from './scoreboard.ts';
import type { TextFont } from './text-format.ts';
import type { TimerState } from './timer.ts';

/**
 * One layer of a composition, of the live layer stacks or of the program background. A layer is a value: an edit
 * replaces the record. The same layer can stand in several lists at once, under the same id.
 */
export type CompositeLayer = {
  readonly id: string;
  readonly name: string;
  readonly kind: CompositeLayerKind;
  /** A disabled layer is kept but not drawn. */
  readonly enabled: boolean;
  /** Seconds of composition time; the layer shows while start <= time <= start + duration. */
  readonly start: number;
  readonly duration: number;
  /** Percent. */
  readonly opacity: number;
  readonly content: string;
  /** `#rrggbb`. */
  readonly color: string;
  readonly fontFamily: TextFont;
  /** Pixels on a picture of 1920 x 1080. */
  readonly fontSize: number;
  readonly motion: string;
  readonly effect: string;
  readonly backgroundStyle: string;
  /** Percent. */
  readonly scale: number;
  /** Degrees. */
  readonly rotate: number;

  /** The centre's distance from the picture's centre, in percent of its width and height. */
  readonly x?: number;
  readonly y?: number;
  /** Degrees. */
  readonly rotateX?: number;
  readonly rotateY?: number;
  readonly depth?: number;
  /** 0 to 100. */
  readonly shadow?: number;
  readonly layerBlend?: string;
  /** Pixels. */
  readonly layerBlur?: number;
  /** Seconds from the layer's start. */
  readonly effectStart?: number;
  readonly effectDuration?: number;
  readonly keyframes?: readonly Keyframe[];

  /** Present: the media fills the whole picture. */
  readonly mediaFrame?: 'canvas';
  readonly importedSource?: string;
  /** Absent: the address tells. */
  readonly importedMediaType?: 'image' | 'video';
  readonly imageFit?: 'cover' | 'contain' | 'fill';
  readonly imageBlend?: string;
  readonly imageMask?: 'none' | 'rounded' | 'circle' | 'arch' | 'diamond' | 'wide-cross';
  readonly removeBackground?: boolean;
  /** Seconds. */
  readonly mediaSourceDuration?: number;
  readonly videoTrimStart?: number;
  readonly videoTrimEnd?: number;

  /** A camera, `ptz:` and a network camera, or `screen`; empty for the default camera. */
  readonly deviceId?: string;
  /** The id under which windows share a screen capture; the layer's own when absent. */
  readonly captureSourceId?: string;
  readonly captureRemoval?: BackgroundRemovalSettings;
  readonly captureLut?: Lut3D;
  readonly colorGrade?: ColorGrade;
  readonly webUrl?: string;

  /** The clock of countdowns, timers and scoreboards; on a quiz it only gives the box. */
  readonly timer?: TimerState;
  readonly quiz?: QuizState;
  readonly scoreboard?: ScoreboardState;

  readonly proceduralParams?: ProceduralParams;
  readonly proceduralPresetId?: string;
  readonly proceduralPresetName?: string;
  readonly proceduralCategory?: string;
  readonly proceduralMotif?: string;
  readonly proceduralShaderStyle?: number;

  readonly titleTemplateId?: string;
  readonly titleTemplateName?: string;
  readonly titleCategory?: string;
  readonly titleTheme?: string;
  readonly titleLayout?: string;
  readonly titleShape?: string;
  readonly titleSecondary?: string;
  readonly titleAccent?: string;
  /** The words that a generated layer was made from. */
  readonly aiPrompt?: string;
};
