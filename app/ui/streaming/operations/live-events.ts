import type { Operation } from '../../shell/operation.ts';
import type { StreamDestination } from '../model/destination.ts';
import { changeStreaming } from './change-streaming.ts';
import { updateDestination } from './destinations.ts';

type Fields = Partial<Omit<StreamDestination, 'id'>>;

export const markPreparing: Operation<[id: string, isPreparing: boolean]> = (state, moment, id, isPreparing) => {
  const others = state.streaming.preparingIds.filter((other) => other !== id);
  return changeStreaming(state, moment, { preparingIds: isPreparing ? [...others, id] : others });
};

export const takeYouTubeEvent: Operation<[id: string, fields: Fields, watchUrl: string]> = (
  before,
  moment,
  id,
  fields,
  watchUrl,
) => {
  const { state = before } = updateDestination(before, moment, id, { ...fields, enabled: true });
  return {
    ...changeStreaming(state, moment, {
      settings: { ...state.streaming.settings, encoder: 'corvellan', outputSource: 'program' },
      status: `Private YouTube Live is prepared${watchUrl && `: ${watchUrl}`}`,
      encoderStatus: 'YouTube is ready. Start the Corvellan desktop encoder to send Program pixels.',
    }),
    say: 'Private YouTube Live prepared',
  };
};

/** The destination stays off: a Page shows the event to everybody as soon as video arrives. */
export const takeFacebookEvent: Operation<[id: string, fields: Fields, pageName: string]> = (
  before,
  moment,
  id,
  fields,
  pageName,
) => {
  const { state = before } = updateDestination(before, moment, id, { ...fields, enabled: false, visibility: 'page' });
  const status = `Facebook Live prepared for ${pageName}. The destination is off. Enable it when ready to send video to this Page.`;
  return { ...changeStreaming(state, moment, { status }), say: 'Facebook Page live event prepared / destination off' };
};
