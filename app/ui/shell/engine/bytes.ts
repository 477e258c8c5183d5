import { Refusal } from '../../../shared/refusal.ts';

export async function sha256Hex(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Given up as soon as it is longer than the limit: a wrong file never fills the memory. */
export async function readBodyWithLimit({ body }: Response, limit: number): Promise<Uint8Array<ArrayBuffer>> {
  if (!body) throw new Refusal('Empty file');
  const reader = body.getReader();
  const bytes = new Uint8Array(limit);
  let length = 0;
  for (let { value } = await reader.read(); value; { value } = await reader.read()) {
    if (length + value.length > limit) {
      await reader.cancel();
      throw new Refusal('File exceeds size limit');
    }
    bytes.set(value, length);
    length += value.length;
  }
  return bytes.subarray(0, length);
}
