import { connectablePlatforms } from '../../../app/shared/connectable-platforms.ts';
import { type Fields, HttpRefusal, text } from '../requests.ts';
import {
  askPlatform,
  type Connection,
  lackingCredentials,
  needed,
  type Platform,
  type PlatformApp,
  recordsOf,
} from './platform.ts';

const title = connectablePlatforms.facebook.name;
const permissions = ['pages_show_list', 'pages_read_engagement', 'pages_manage_posts'];

export const facebook: Platform = {
  lacking: (app) => (app.clientId && !app.clientSecret ? { missingClientSecret: true } : lackingCredentials(app)),
  // Otherwise a permission that was refused once is never asked for again.
  wishes: ({ clientId }) => ({ client_id: clientId, scope: permissions.join(), auth_type: 'rerequest' }),
  async connect({ tokenAddress, apiAddress, clientId, clientSecret }, code, { redirectUri }) {
    async function trade(grant: Readonly<Record<string, string>>): Promise<string> {
      const form = { client_id: clientId, client_secret: clientSecret, ...grant };
      return needed(title, (await askPlatform(title, tokenAddress, { form })).access_token);
    }
    const shortLived = await trade({ code, redirect_uri: redirectUri });
    const token = await trade({ grant_type: 'fb_exchange_token', fb_exchange_token: shortLived });
    const { name } = await askPlatform(title, `${apiAddress}/me`, { token });
    return { name: text(name), token, scope: '' };
  },
};

/** Those on which the person may post, each with a token of its own. */
async function pagesOf({ apiAddress }: PlatformApp, { token }: Connection): Promise<readonly Fields[]> {
  const address = `${apiAddress}/me/accounts?fields=id,name,tasks,access_token&limit=200`;
  const { data } = await askPlatform(title, address, { token });
  return recordsOf(data).filter(({ tasks }) => Array.isArray(tasks) && tasks.includes('CREATE_CONTENT'));
}

export async function listFacebookPages(app: PlatformApp, connection: Connection) {
  const [pages, { data }] = await Promise.all([
    pagesOf(app, connection),
    askPlatform(title, `${app.apiAddress}/me/permissions`, { token: connection.token }),
  ]);
  const granted = recordsOf(data).flatMap(({ permission, status }) => (status === 'granted' ? [permission] : []));
  return {
    pages: pages.map(({ id, name }) => ({ id: text(id), name: text(name) })),
    missingPermissions: permissions.filter((permission) => !granted.includes(permission)),
  };
}

/** Makes an event on a Page. It is seen there as soon as video arrives. */
export async function prepareFacebookLive(app: PlatformApp, connection: Connection, wish: Fields) {
  if (wish.confirm !== true) throw new HttpRefusal(400, 'Confirm that the event is to be made on the Page.');
  if (wish.scheduleMode !== 'now') throw new HttpRefusal(400, 'Prepare scheduled events in Facebook Live Producer.');
  const page = (await pagesOf(app, connection)).find(({ id }) => id === wish.pageId);
  if (!page) throw new HttpRefusal(403, 'This account can’t go live on that Page. Refresh the Pages, or reconnect.');
  const address = `${app.apiAddress}/${encodeURIComponent(text(page.id))}/live_videos?status=LIVE_NOW`;
  const form = { title: text(wish.title), description: text(wish.description) };
  const live = await askPlatform(title, address, { token: needed(title, page.access_token), form });
  const [, ingestUrl, streamKey] = /^(.+?\/rtmp)\/(.+)$/.exec(text(live.secure_stream_url)) ?? [];
  return { ingestUrl, streamKey, liveId: text(live.id), pageName: text(page.name) };
}
