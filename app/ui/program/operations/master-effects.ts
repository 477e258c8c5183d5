import type { Operation } from '../../shell/operation.ts';
import type { MasterEffects } from '../model/effects.ts';
import { changeProgram } from './change-program.ts';

/** Program gets them with the next TAKE. */
export const setPreviewMasterEffects: Operation<[effects: MasterEffects]> = (state, _, previewMasterEffects) =>
  changeProgram(state, { previewMasterEffects });
