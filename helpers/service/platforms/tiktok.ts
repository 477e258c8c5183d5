import { createHash } from 'node:crypto';
import { connectablePlatforms } from '../../../app/shared/connectable-platforms.ts';
import { asRecord } from '../../../app/shared/record.ts';
import { text } from '../requests.ts';
import { askPlatform, lackingCredentials, needed, type Platform } from './platform.ts';

const title = connectablePlatforms.tiktok.name;

export const tiktok: Platform = {
  lacking: lackingCredentials,
  wishes: ({ clientId }, { verifier }) => ({
    client_key: clientId,
    scope: 'user.info.basic',
    // TikTok wants it in hex, unlike the standard.
    code_challenge: createHash('sha256').update(verifier).digest('hex'),
    code_challenge_method: 'S256',
  }),
  async connect({ tokenAddress, apiAddress, clientId, clientSecret }, code, { redirectUri, verifier }) {
    const granted = await askPlatform(title, tokenAddress, {
      form: {
        client_key: clientId,
        client_secret: clientSecret,
        grant_type: 'authorization_code',
        code,
        code_verifier: verifier,
        redirect_uri: redirectUri,
      },
    });
    const token = needed(title, granted.access_token);
    const { data } = await askPlatform(title, `${apiAddress}/user/info/?fields=display_name`, { token });
    const name = text(asRecord(asRecord(data).user).display_name);
    return { name, token: text(granted.refresh_token), scope: text(granted.scope) };
  },
};
