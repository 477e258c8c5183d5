import { asRecord } from '../../../shared/record.ts';
import { Refusal, type RefusalCode, refusalCodeIn } from '../../../shared/refusal.ts';
import { requestService, said } from './ask-service.ts';

export class RelayRefusal extends Refusal {
  /** The service knows this session or room no more: asking again is in vain. */
  readonly ended: boolean;

  constructor(sentence: string, ended: boolean, code?: RefusalCode) {
    super(sentence, code);
    this.ended = ended;
  }
}

type RelayRequest = {
  readonly path: string;
  readonly message: object;
  readonly signal: AbortSignal;
  /** For a refusal that comes without a sentence. */
  readonly failure: string;
};

/** Posts to a relay of the service. Only its own refusal is a `RelayRefusal`: whoever gets no answer may try again. */
export async function askRelay<Reply>(
  fetch: typeof globalThis.fetch,
  { path, message, signal, failure }: RelayRequest,
): Promise<Reply> {
  const response = await requestService(fetch, path, { body: message, signal });
  if (!response) throw new Error('The service does not answer');
  const reply = await response.json();
  if (response.ok) return reply;
  const { error, ended, code } = asRecord(reply);
  throw new RelayRefusal(said(error, failure), ended === true, refusalCodeIn(code));
}
