import type { Operation } from '../../shell/operation.ts';
import { type Deliveries, type Delivery, type EncoderSendState, withAdvice } from '../model/delivery.ts';
import { changeStreaming } from './change-streaming.ts';
import { offAir } from './stop.ts';

/** The operator is mostly in another workspace: the beginning and the end of a trouble reach the activity line too. */
export const takeEncoderStatus: Operation<[status: string, health: EncoderSendState, news?: string]> = (
  state,
  moment,
  status,
  health,
  news = status,
) => ({
  ...changeStreaming(state, moment, { health, status, encoderStatus: status }),
  ...(state.streaming.live &&
    (state.streaming.health === 'sending') !== (health === 'sending') && { say: `Stream: ${news}` }),
});

const arrives = (delivery: Delivery | undefined) => delivery?.state === 'sending' || delivery?.state === 'slow';

/** While one trouble stands, the status has no new beginning to tell of, and the next would pass unseen. */
export const takeDeliveries: Operation<[deliveries: Deliveries]> = (state, moment, deliveries) => {
  const { live, health, destinations, deliveries: before } = state.streaming;
  const lost = destinations.find(({ id }) => arrives(before[id]) && deliveries[id] && !arrives(deliveries[id]));
  const delivery = lost && deliveries[lost.id];
  return {
    ...changeStreaming(state, moment, { deliveries }),
    ...(live && health !== 'sending' && delivery && { say: `Stream: ${lost.name}: ${withAdvice(delivery)}` }),
  };
};

/** `count`: of the destinations that were chosen. One that failed at the start, or that still connects, stays in the status. */
export const markLive: Operation<[count: number]> = (state, moment, count) => {
  const { health, deliveries } = state.streaming;
  const isWhole = health !== 'warning' && Object.values(deliveries).every(arrives);
  return {
    ...changeStreaming(state, moment, {
      live: true,
      liveSince: moment.now,
      ...(isWhole && {
        health: 'sending',
        status: `Sending Live stream output and audio to ${count} destination${count === 1 ? '' : 's'}`,
        encoderStatus:
          'Program video is being delivered to the native encoder. Check destination preview for broadcast status.',
      }),
    }),
    say: 'Streaming started',
  };
};

export const markStreamFailed: Operation<[reason: string]> = (state, moment, status) => ({
  ...changeStreaming(state, moment, { ...offAir, status, encoderStatus: status, lastError: status }),
  say: `Stream: ${status}`,
});
