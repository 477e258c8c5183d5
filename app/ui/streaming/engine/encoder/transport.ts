import { isText } from '../../../../shared/check.ts';
import { withoutAddresses } from '../../../../shared/encoder-api.ts';
import { asRecord, type Loose } from '../../../../shared/record.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { askHelperAddress } from '../../../shell/engine/ask-settings.ts';
import { encoderBaseUrls } from '../../model/encoder.ts';

type Post = { readonly body: BodyInit; readonly headers?: Readonly<Record<string, string>> };

/** Asks the encoder helper, or with a body tells it something. Fails with a sentence that holds no key. */
export type EncoderTransport = (path: string, post?: Post) => Promise<Loose>;

const [POST_MS, GET_MS] = [10_000, 1500];
const UNAVAILABLE = 'Local encoder unavailable';

export const asJson = (value: object = {}): Post => ({ body: JSON.stringify(value) });

export function createEncoderTransport(fetch: typeof globalThis.fetch): EncoderTransport {
  let address: string | undefined;
  let lastWorking: string | undefined;

  async function ask(url: string, post: Post | undefined): Promise<Loose> {
    const response = await fetch(url, {
      cache: 'no-store',
      signal: AbortSignal.timeout(post ? POST_MS : GET_MS),
      ...(post && {
        method: 'POST',
        body: post.body,
        headers: { 'Content-Type': 'application/json', ...post.headers },
      }),
    });
    if (response.ok) return asRecord(await response.json());
    const { error } = asRecord(await response.json().catch(() => undefined));
    throw new Refusal(`Local encoder returned HTTP ${response.status}${isText(error) ? `: ${redacted(error)}` : ''}`);
  }

  return async (path, post) => {
    address ??= await askHelperAddress(fetch, 'encoder');
    const bases = new Set([...(lastWorking ? [lastWorking] : []), ...(address ? encoderBaseUrls(address) : [])]);
    let failure: unknown;
    for (const base of bases) {
      try {
        const reply = await ask(base + path, post);
        lastWorking = base;
        return reply;
      } catch (problem) {
        failure = problem;
        // It may have been done all the same, and a slice must not arrive twice.
        if (post) break;
      }
    }
    lastWorking = undefined;
    throw failure instanceof Refusal ? failure : new Refusal(UNAVAILABLE);
  };
}

const redacted = (text: string): string =>
  withoutAddresses(text)
    .replace(/\bFB-\S+/g, '[key redacted]')
    .slice(0, 240);
