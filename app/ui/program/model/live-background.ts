/*
 * Describes the stored choice of what lies behind Program, together with the checks that tell
 * whether a value has that shape. `mode` names the source, while `asset`, `deviceId` and the other
 * optional fields may stay filled in under a different mode, so a reader goes by `mode` first. The
 * checks for `removal` and `colorGrade` stand once in `looks`, so a camera look alone and a whole
 * selection accept the same values.
 */
import { isAnyRecord, isOneOf, isOptional, isRecordLike, isRecordOf, isText } from '../../../shared/check.ts';
import { isUserAsset } from '../../library/model/user-asset.ts';
import { type BackgroundRemovalSettings, isBackgroundRemoval } from '../../video/model/background-removal.ts';
import { type ColorGrade, isGradeFrame } from '../../video/model/color-grade.ts';
import type { ProceduralParams } from './procedural.ts';

/** A file that the account uploaded. */
export type UserAsset = {
  readonly key: string;
  readonly name: string;
  readonly url: string;
  readonly contentType: string;
  readonly size: number;
  /** ISO 8601. */
  readonly uploadedAt: string;
  readonly sourceLabel?: string;
};

/** Some servers tell no type: then a file's ending does. */
export const isVideoAsset = ({ contentType, name, key, url }: UserAsset): boolean =>
  contentType.startsWith('video/') ||
  [name, key, url].some((text) => /\.(mp4|m4v|mov|webm|ogv|avi|mkv)($|[?#])/i.test(text));

/** What lies behind everything on Program. */
export type LiveBackgroundSelection = {
  /**
   * The type doesn't tie a mode to its field: `camera` can come without `deviceId` and
   * `user-video` without `asset`. Whoever draws the selection needs a fallback for both.
   */
  readonly mode: 'procedural' | 'camera' | 'guest' | 'user-video';
  readonly presetId: string;
  readonly params: ProceduralParams;
  readonly asset?: UserAsset;
  readonly deviceId?: string;
  readonly deviceLabel?: string;
  readonly removal?: BackgroundRemovalSettings;
  readonly colorGrade?: ColorGrade;
};

/** What is done to a camera's picture while it is the background. */
export type CameraLook = Pick<LiveBackgroundSelection, 'removal' | 'colorGrade'>;

/** Categories of the picker that hold no moving backgrounds. */
export const CAMERA_CATEGORY = 'Camera Feed';
export const GUEST_CATEGORY = 'Guests';
export const GALLERY_CATEGORY = 'Shared Gallery';

export const defaultLiveBackground: LiveBackgroundSelection = {
  mode: 'procedural',
  presetId: 'worship-heaven-clouds-1',
  params: {
    speed: 0.43,
    scale: 1.08,
    brightness: 1,
    contrast: 1,
    saturation: 1.08,
    glow: 0.46,
    noise: 0.42,
    direction: 23,
    rotation: 11,
    wind: -0.16,
    intensity: 0.78,
    density: 0.53,
    particleCount: 56,
    turbulence: 0.54,
    randomSeed: 37,
    color1: '#f6c85f',
    color2: '#72a6ff',
    color3: '#fdf9ff',
    blur: 0,
    blendMode: 'screen',
    opacity: 1,
  },
};

/**
 * Spread into the check of the whole selection and used alone for a camera look. A field added to
 * `CameraLook` needs its check here.
 */
const looks = {
  removal: isOptional(isRecordLike(isBackgroundRemoval)),
  colorGrade: isOptional(isRecordLike(isGradeFrame)),
};

export const isCameraLook = isRecordOf<CameraLook>(looks);

/**
 * `params` is held only to `isAnyRecord`, which is given no field names, so defaults have to be
 * laid beneath stored parameters before this check.
 */
export const isLiveBackground = isRecordOf<LiveBackgroundSelection>({
  mode: isOneOf(['procedural', 'camera', 'guest', 'user-video']),
  presetId: isText,
  params: isAnyRecord,
  asset: isOptional(isRecordLike(isUserAsset)),
  deviceId: isOptional(isText),
  deviceLabel: isOptional(isText),
  ...looks,
});
