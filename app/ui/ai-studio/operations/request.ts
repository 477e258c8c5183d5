/*
 * Changes the kind of media together with its size in a single operation. Still and video sizes
 * have no value in common, so a size left over from the other group would match no choice.
 */
import { changeRequest } from '../../library/operations/change-request.ts';
import type { Operation } from '../../shell/operation.ts';
import { type MediaKind, videoLengths } from '../model/request.ts';

/** Size and length become ones that this kind can be made in. */
export const chooseMediaKind: Operation<[kind: MediaKind]> = (state, moment, aiKind) => {
  if (aiKind !== 'video') return changeRequest(state, moment, { aiKind, aiSize: '1536x1024' });
  const { aiVideoDuration: length } = state.library;
  // A length of 12 is kept; 5 is not among 4, 8 and 12 and becomes 8.
  const aiVideoDuration = videoLengths.includes(length) ? length : 8;
  return changeRequest(state, moment, { aiKind, aiSize: '1280x720', aiVideoDuration });
};
