import { connectablePlatforms } from '../../../app/shared/connectable-platforms.ts';
import { asRecord } from '../../../app/shared/record.ts';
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

const title = connectablePlatforms.youtube.name;

const askToken = ({ tokenAddress, clientId, clientSecret }: PlatformApp, grant: Readonly<Record<string, string>>) =>
  askPlatform(title, tokenAddress, { form: { client_id: clientId, client_secret: clientSecret, ...grant } });

export const youtube: Platform = {
  lacking: lackingCredentials,
  wishes: ({ clientId }) => ({
    client_id: clientId,
    scope: 'https://www.googleapis.com/auth/youtube',
    // Only with both does every sign-in bring a token that lasts.
    access_type: 'offline',
    prompt: 'consent',
  }),
  async connect(app, code, { redirectUri }) {
    const granted = await askToken(app, { grant_type: 'authorization_code', code, redirect_uri: redirectUri });
    const token = needed(title, granted.access_token);
    const { items } = await askPlatform(title, `${app.apiAddress}/channels?part=snippet&mine=true`, { token });
    const [channel] = recordsOf(items);
    if (!channel) throw new HttpRefusal(409, 'This Google account has no YouTube channel.');
    const name = text(asRecord(channel.snippet).title);
    return { name, token: needed(title, granted.refresh_token), scope: text(granted.scope) };
  },
};

function startOf({ scheduleMode, scheduledAt }: Fields, now: number): string {
  const start = scheduleMode === 'scheduled' && scheduledAt ? Date.parse(text(scheduledAt)) : now;
  if (Number.isNaN(start)) throw new HttpRefusal(400, 'The scheduled time is no date.');
  return new Date(start).toISOString();
}

/** Makes an event that begins when video arrives, and the stream that feeds it. */
export async function prepareYouTubeLive(app: PlatformApp, connection: Connection, wish: Fields, now: number) {
  const scheduledStartTime = startOf(wish, now);
  const granted = await askToken(app, { grant_type: 'refresh_token', refresh_token: connection.token });
  const token = needed(title, granted.access_token);
  const insert = (path: string, json: object) => askPlatform(title, `${app.apiAddress}/${path}`, { token, json });
  const eventTitle = text(wish.title).trim() || 'Untitled broadcast';
  const visibility = wish.visibility === 'public' || wish.visibility === 'unlisted' ? wish.visibility : 'private';
  const latencyPreference = wish.latency === 'ultra-low' ? 'ultraLow' : wish.latency === 'low' ? 'low' : 'normal';

  const broadcast = await insert('liveBroadcasts?part=snippet,status,contentDetails', {
    snippet: { title: eventTitle, description: text(wish.description), scheduledStartTime },
    status: { privacyStatus: visibility, selfDeclaredMadeForKids: wish.audience === 'made-for-kids' },
    contentDetails: { enableAutoStart: true, latencyPreference },
  });
  const stream = await insert('liveStreams?part=snippet,cdn', {
    snippet: { title: eventTitle },
    cdn: { ingestionType: 'rtmp', resolution: 'variable', frameRate: 'variable' },
  });
  const id = needed(title, broadcast.id);
  await insert(
    `liveBroadcasts/bind?${new URLSearchParams({ part: 'id', id, streamId: needed(title, stream.id) })}`,
    {},
  );
  const ingestion = asRecord(asRecord(stream.cdn).ingestionInfo);
  return {
    ingestUrl: ingestion.ingestionAddress,
    streamKey: ingestion.streamName,
    backupUrl: ingestion.backupIngestionAddress,
    visibility,
    watchUrl: `https://www.youtube.com/watch?v=${encodeURIComponent(id)}`,
  };
}
