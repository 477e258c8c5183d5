import { passes } from '../../../shared/check.ts';
import type { ColorGrade } from '../../video/model/color-grade.ts';
import type { MasterEffectKind } from '../../video/model/effect-catalog.ts';
import type { Lut3D } from '../../video/model/lut.ts';
import { isMasterEffectsFrame, validateMasterEffects } from '../../video/model/master-effects.ts';

export type MasterEffectItem = {
  readonly id: string;
  readonly kind: MasterEffectKind;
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

export const isMasterEffects = passes<MasterEffects>(validateMasterEffects, isMasterEffectsFrame);
