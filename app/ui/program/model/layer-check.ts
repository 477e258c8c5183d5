/*
 * Checks whether a value has the shape of a layer before the rest of the program relies on it.
 * `isLayer` is put together from small checks, one for each field; the keyframe check serves its
 * list, and clocks, colour grades, LUTs and background removal are checked by the modules that own
 * them.
 */
import {
  isAnyRecord,
  isFlag,
  isListOf,
  isNumber,
  isOneOf,
  isOptional,
  isRecordLike,
  isRecordOf,
  isText,
} from '../../../shared/check.ts';
import { isBackgroundRemoval } from '../../video/model/background-removal.ts';
import { isGradeFrame } from '../../video/model/color-grade.ts';
import { isLut } from '../../video/model/lut.ts';
import { type Keyframe, keyframeParameters } from './keyframe.ts';
import type { CompositeLayer } from './layer.ts';
import { layerKinds } from './layer-kinds.ts';
import { textFonts } from './text-format.ts';
import { isTimer } from './timer.ts';

/**
 * Shared by the many fields that a layer may lack. `layerParameterValue` fills in what a parameter
 * needs, such as 0 for x or 64 for the shadow.
 */
const perhapsText = isOptional(isText);
const perhapsNumber = isOptional(isNumber);
const perhapsFlag = isOptional(isFlag);
/** Whoever draws it has defaults for what it lacks. */
const perhapsRecord = isOptional(isAnyRecord);

/**
 * The parameter has to be a known one: `parameterType` looks it up in its table without a fallback
 * and would throw on another name.
 */
const isKeyframe = isRecordOf<Keyframe>({
  id: isText,
  parameter: isOneOf(keyframeParameters),
  time: isNumber,
  // The value isn't held against the type of its parameter here. `setLayerParameter` converts it
  // when the keyframes are applied, so '12' for the opacity becomes 12.
  value: (value) => isNumber(value) || isText(value) || isFlag(value),
});

/**
 * The kind must come from the list because `layerTraits` is read by it without a fallback. Motion,
 * effect and the blends pass as any text; `isLayerBlend` tells the known layer blends from other
 * words.
 */
export const isLayer = isRecordOf<CompositeLayer>({
  id: isText,
  name: isText,
  kind: isOneOf(layerKinds),
  enabled: isFlag,
  start: isNumber,
  duration: isNumber,
  opacity: isNumber,
  content: isText,
  color: isText,
  fontFamily: isOneOf(textFonts),
  fontSize: isNumber,
  motion: isText,
  effect: isText,
  backgroundStyle: isText,
  scale: isNumber,
  rotate: isNumber,
  x: perhapsNumber,
  y: perhapsNumber,
  rotateX: perhapsNumber,
  rotateY: perhapsNumber,
  depth: perhapsNumber,
  shadow: perhapsNumber,
  layerBlend: perhapsText,
  layerBlur: perhapsNumber,
  effectStart: perhapsNumber,
  effectDuration: perhapsNumber,
  keyframes: isOptional(isListOf(isKeyframe)),
  mediaFrame: isOptional(isOneOf(['canvas'])),
  importedSource: perhapsText,
  importedMediaType: isOptional(isOneOf(['image', 'video'])),
  imageFit: isOptional(isOneOf(['cover', 'contain', 'fill'])),
  imageBlend: perhapsText,
  imageMask: isOptional(isOneOf(['none', 'rounded', 'circle', 'arch', 'diamond', 'wide-cross'])),
  removeBackground: perhapsFlag,
  mediaSourceDuration: perhapsNumber,
  videoTrimStart: perhapsNumber,
  videoTrimEnd: perhapsNumber,
  deviceId: perhapsText,
  captureSourceId: perhapsText,
  captureRemoval: isOptional(isRecordLike(isBackgroundRemoval)),
  captureLut: isOptional(isRecordLike(isLut)),
  colorGrade: isOptional(isRecordLike(isGradeFrame)),
  webUrl: perhapsText,
  timer: isOptional(isRecordLike(isTimer)),
  quiz: perhapsRecord,
  scoreboard: perhapsRecord,
  proceduralParams: perhapsRecord,
  proceduralPresetId: perhapsText,
  proceduralPresetName: perhapsText,
  proceduralCategory: perhapsText,
  proceduralMotif: perhapsText,
  proceduralShaderStyle: perhapsNumber,
  titleTemplateId: perhapsText,
  titleTemplateName: perhapsText,
  titleCategory: perhapsText,
  titleTheme: perhapsText,
  titleLayout: perhapsText,
  titleShape: perhapsText,
  titleSecondary: perhapsText,
  titleAccent: perhapsText,
  aiPrompt: perhapsText,
});
