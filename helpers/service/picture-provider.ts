import { asRecord } from '../../app/shared/record.ts';
import { HttpRefusal, text } from './requests.ts';

/** Who paints for the AI Studio. Without a key there is nobody. */
export type PictureProvider = { readonly key: string; readonly address: string; readonly model: string };

const PATIENCE_MS = 180_000;
const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex');

/** One picture, as PNG. A refusal carries the provider's own words. */
export async function askForPicture({ key, address, model }: PictureProvider, prompt: string, size: string) {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const response = await fetch(`${address}/images/generations`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ model, prompt, size, n: 1 }),
    signal,
  }).catch(() => undefined);
  const { data, error } = asRecord(await response?.json().catch(() => undefined));
  if (signal.aborted) throw new HttpRefusal(504, 'The AI provider did not answer within three minutes.');
  if (!response) throw new HttpRefusal(502, 'The AI provider could not be reached.');

  const picture = Buffer.from(Array.isArray(data) ? text(asRecord(data[0]).b64_json) : '', 'base64');
  if (response.ok && picture.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) return picture;
  // Some repeat the key that they refuse.
  const words = text(asRecord(error).message).replaceAll(key, '[key]');
  throw new HttpRefusal(502, words || 'The AI provider sent no picture.');
}
