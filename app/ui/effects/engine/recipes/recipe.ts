import type { EffectKind, ValuesOf } from '../../model/effect-catalog.ts';
import type { Patch } from '../patch.ts';

/** Builds an effect's body behind its input trim, and answers with the wet sound. `dry`: where the dry share goes in. */
export type Recipe<Kind extends EffectKind> = (
  patch: Patch<ValuesOf<Kind>>,
  input: AudioNode,
  dry: AudioNode,
) => AudioNode;
