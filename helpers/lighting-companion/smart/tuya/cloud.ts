/*
 * Fetches a device's name and local key from Tuya's cloud, with the credentials of a developer
 * project. An import takes two signed requests in a fixed order: the first gets an access token,
 * and the second uses it to read the device. Both go through `ask`, which signs the request and
 * unwraps the result. Errors reach the caller as refusals in plain words.
 */
import { createHash, createHmac } from 'node:crypto';
import http from 'node:http';
import https from 'node:https';
import { LOCAL_KEY_LENGTH, type TuyaRegion } from '../../../../app/shared/lighting/smart-lights.ts';
import { asRecord, type Loose } from '../../../../app/shared/record.ts';
import { Refusal, refuseUnless } from '../../../../app/shared/refusal.ts';
import { withDeadline } from '../deadline.ts';
import { answerTo } from '../http.ts';
import { ownName } from '../lan.ts';

export type CloudOrigins = Readonly<Record<TuyaRegion, string>>;

export const tuyaCloud: CloudOrigins = {
  us: 'https://openapi.tuyaus.com',
  usEast: 'https://openapi-ueaz.tuyaus.com',
  eu: 'https://openapi.tuyaeu.com',
  euWest: 'https://openapi-weaz.tuyaeu.com',
  cn: 'https://openapi.tuyacn.com',
  in: 'https://openapi.tuyain.com',
};

/** The operator's own developer project. */
type Project = { readonly origin: string; readonly clientId: string; readonly secret: string };

/**
 * Covers both requests together.
 */
const IMPORT_MS = 20_000;
/**
 * Both requests are GETs without a body, so the digest of nothing goes into each signature.
 */
const NO_BODY = createHash('sha256').digest('hex');
const REFUSED = 'The Tuya project refused the import.';

/**
 * Length is checked in characters and in bytes, which admits only single-byte characters. A key
 * with an é in it may have the right number of characters, but is a byte too long.
 */
export const isLocalKey = (value: unknown): value is string =>
  typeof value === 'string' && value.length === LOCAL_KEY_LENGTH && Buffer.byteLength(value) === LOCAL_KEY_LENGTH;

/** The address that the cloud knows is the building's public one, and of no use here. */
export function importDevice(
  project: Project,
  id: string,
  wanted: AbortSignal,
): Promise<{ name: string; key: string }> {
  return withDeadline(IMPORT_MS, wanted, async (signal) => {
    // There is no token yet, so the empty string adds nothing to the signature, and the header is
    // left out.
    const { access_token: token } = await ask(project, '/v1.0/token?grant_type=1', '', signal);
    refuseUnless(typeof token === 'string', REFUSED);
    const { name, local_key: key } = await ask(project, `/v1.0/devices/${id}`, token, signal);
    refuseUnless(isLocalKey(key), 'The Tuya project has no local key for that device.');
    return { name: ownName(name) || 'Tuya light', key };
  }).catch((problem) => {
    throw problem instanceof Refusal ? problem : new Refusal('Tuya’s service did not answer.');
  });
}

async function ask(
  { origin, clientId, secret }: Project,
  path: string,
  token: string,
  signal: AbortSignal,
): Promise<Loose> {
  // Taken once, because the header and the signature must carry the same time.
  const t = String(Date.now());
  // The order of the parts and the line breaks are fixed by Tuya's scheme. The empty line stands
  // for signed headers, of which there are none, and the path includes its query.
  const sign = createHmac('sha256', secret).update(`${clientId}${token}${t}GET\n${NO_BODY}\n\n${path}`).digest('hex');
  const headers = {
    client_id: clientId,
    t,
    sign_method: 'HMAC-SHA256',
    sign: sign.toUpperCase(),
    ...(token && { access_token: token }),
  };
  // Plain HTTP is used only if the given origin asks for it. Those in `tuyaCloud` are all HTTPS.
  const { get } = origin.startsWith('https:') ? https : http;
  // Without an agent the connection serves this one request and isn't kept for later ones.
  const { status, body } = await answerTo(get(origin + path, { headers, signal, agent: false }));
  const { success, result } = asRecord(body);
  // Status 200 alone is not enough: the body must report success too.
  refuseUnless(status === 200 && success === true, REFUSED);
  return asRecord(result);
}
