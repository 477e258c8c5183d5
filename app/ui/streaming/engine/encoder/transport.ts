import { isText } from '../../../../shared/check.ts';
import { withoutAddresses } from '../../../../shared/encoder-api.ts';
import { type HelperDoor, isSealed } from '../../../../shared/helper-door.ts';
import { asRecord, type Loose } from '../../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../../shared/refusal.ts';
import { tryAgain } from '../../../../shared/waiting.ts';
import { findHelper } from '../../../shell/engine/find-helper.ts';

type Post = { readonly body: BodyInit; readonly headers?: Readonly<Record<string, string>> };

/** Asks the encoder helper, or with a body tells it something. Fails with a sentence that holds no key. */
export type EncoderTransport = (path: string, post?: Post) => Promise<Loose>;

const [POST_MS, GET_MS] = [10_000, 1500];
const UNAVAILABLE = 'Local encoder unavailable';
const STALLED = 'the server takes nothing any more, or the line to it stands still';

export const SLICE_PATH = '/encoder/chunk';

export const asJson = (value: object = {}): Post => ({ body: JSON.stringify(value) });

export function createEncoderTransport(fetch: typeof globalThis.fetch): EncoderTransport {
  let door: HelperDoor | undefined;

  /** Fails with a `Refusal` only when the encoder itself has answered. */
  async function ask({ address, key, seal }: HelperDoor, path: string, post: Post | undefined): Promise<Loose> {
    const authorization = { Authorization: `Bearer ${key}` };
    const response = await fetch(address + path, {
      cache: 'no-store',
      signal: AbortSignal.timeout(post ? POST_MS : GET_MS),
      headers: authorization,
      ...(post && {
        method: 'POST',
        body: post.body,
        headers: { 'Content-Type': 'application/json', ...post.headers, ...authorization },
      }),
    });
    if (!isSealed(response, seal)) throw new Error('Somebody else answers');
    if (response.ok) return asRecord(await response.json());
    const { error } = asRecord(await response.json().catch(() => undefined));
    throw new Refusal(`Local encoder returned HTTP ${response.status}${isText(error) ? `: ${redacted(error)}` : ''}`);
  }

  async function attempt(path: string, post: Post | undefined): Promise<Loose> {
    door ??= await findHelper(fetch, 'encoder');
    refuseUnless(door !== undefined, UNAVAILABLE);
    try {
      return await ask(door, path, post);
    } catch (problem) {
      if (hasNotAnswered(problem)) door = undefined;
      throw problem;
    }
  }

  const answers = () =>
    attempt('/health', undefined).then(
      () => true,
      () => false,
    );

  return async (path, post) => {
    // The keys of streams go only to an encoder that has just proved itself: its port may be a stranger's since.
    if (path.endsWith('/start')) door = undefined;
    // An order may have been done all the same, and a slice must not arrive twice.
    const patience = { restMs: 0, tries: post ? 1 : 2 };
    return tryAgain(patience, () => attempt(path, post), hasNotAnswered).catch(async (problem) => {
      if (!hasNotAnswered(problem)) throw problem;
      // A slice is answered once it is on its way: an encoder that answers else has a server that doesn't.
      const isStalled = path === SLICE_PATH && problem.name === 'TimeoutError' && (await answers());
      throw new Refusal(isStalled ? STALLED : UNAVAILABLE);
    });
  };
}

const hasNotAnswered = (problem: unknown): boolean => !(problem instanceof Refusal);

const redacted = (text: string): string =>
  withoutAddresses(text)
    .replace(/\bFB-\S+/g, '[key redacted]')
    .slice(0, 240);
