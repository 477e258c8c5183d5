// A worker that carries what the recorder asks of the host: a socket of the page sends 64 KB at each of the page's turns.
import { messageOf, Refusal, refusalCodeOf } from '../../shared/refusal.ts';
import { Road } from './road.ts';
import type { TakeRelayAnswer, TakeRelayOrder } from './take-road.ts';

let road: Road | undefined;

self.onmessage = async ({ data: { secret, id, request } }: MessageEvent<TakeRelayOrder>) => {
  road ??= new Road(secret);
  try {
    postMessage({ id, value: await road.ask('multitrack', request) } satisfies TakeRelayAnswer);
  } catch (problem) {
    const failure = { reason: messageOf(problem), code: refusalCodeOf(problem), isRefusal: problem instanceof Refusal };
    postMessage({ id, failure } satisfies TakeRelayAnswer);
  }
};
