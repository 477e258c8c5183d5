import { mediaTypeOf } from '../../../shared/media-types.ts';
import type { UserAsset } from '../../program/model/live-background.ts';

export const assetNamed = (name: string, key = name): UserAsset => ({
  key,
  name,
  url: `/uploads/${name}`,
  contentType: mediaTypeOf(name),
  size: 2048,
  uploadedAt: '',
});

/** A service that answers when the test does, and with what the test says. */
export function heldService() {
  const waiting: { readonly asked: string; readonly answer: (response: Response) => void }[] = [];
  const fetch: typeof globalThis.fetch = (path, request) =>
    new Promise((answer) => waiting.push({ asked: `${request?.method ?? 'GET'} ${path}`, answer }));
  const settle = () => new Promise((resolve) => setImmediate(resolve));
  return {
    fetch,
    asked: () => waiting.map(({ asked }) => asked),
    /** Answers the oldest request that begins so, and lets whoever asked finish. */
    async answer(beginning: string, body: object, status = 200): Promise<void> {
      await settle();
      const at = waiting.findIndex(({ asked }) => asked.startsWith(beginning));
      if (at < 0) throw new Error(`Nobody asked ${beginning}`);
      waiting.splice(at, 1)[0]?.answer(Response.json(body, { status }));
      await settle();
    },
  };
}
