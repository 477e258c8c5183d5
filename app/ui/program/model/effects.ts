import { isAnyRecord, isFlag, isListOf, isNumber, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import type { ColorGrade } from '../../video/model/color-grade.ts';
import type { Lut3D } from '../../video/model/lut.ts';

export type MasterEffectItem = {
  readonly id: string;
  readonly kind: string;
  readonly enabled: boolean;
  /** 0 to 1, the effect over the picture before it. */
  readonly amount: number;
  /** 0 to 2. */
  readonly speed: number;
  readonly color: string;
  readonly params?: Readonly<Record<string, number>>;
};

export type MasterColorLayer = {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
} & ({ readonly kind: 'grade'; readonly colorGrade?: ColorGrade } | { readonly kind: 'lut'; readonly lut?: Lut3D });

/** The master effects of Preview or Program. Records are never changed in place, so a copy is a reference. */
export type MasterEffects = {
  /** Turns the items off, not the colours. */
  readonly bypass: boolean;
  readonly items: readonly MasterEffectItem[];
  readonly lut?: Lut3D;
  readonly colorGrade?: ColorGrade;
  readonly colorLayers?: readonly MasterColorLayer[];
};

export const defaultMasterEffects: MasterEffects = { bypass: false, items: [] };

const isItem = isRecordOf<MasterEffectItem>({
  id: isText,
  kind: isText,
  enabled: isFlag,
  amount: isNumber,
  speed: isNumber,
  color: isText,
  params: isOptional(isAnyRecord),
});

export const isMasterEffects = isRecordOf<MasterEffects>({
  bypass: isFlag,
  items: isListOf(isItem),
  lut: isOptional(isAnyRecord),
  colorGrade: isOptional(isAnyRecord),
  colorLayers: isOptional(isListOf(isAnyRecord)),
});
