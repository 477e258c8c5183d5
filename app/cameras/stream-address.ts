import { Refusal } from '../shared/refusal.ts';
import { type MediaProfile, type OnvifClient, Silence } from './onvif/client.ts';

export const VIDEO_STOPPED = 'Camera video stopped. Check its network connection.';

/** H.264 first, and of that the size which needs no scaling. */
function score({ video }: MediaProfile): number {
  const pixels = (video?.width ?? 1280) * (video?.height ?? 720);
  return (video?.encoding.toUpperCase() === 'H264' ? 1e8 : 0) - Math.abs(pixels - 1280 * 720);
}

/** Where the best picture of the camera at that host is, without a login in it. */
export async function streamAddress(
  client: OnvifClient,
  profiles: readonly MediaProfile[],
  hostname: string,
): Promise<string> {
  const candidates = profiles.filter(({ video, ptz }) => video ?? ptz).sort((one, other) => score(other) - score(one));
  let answer = '';
  let hasAnswered = false;
  for (const { token } of candidates.slice(0, 8)) {
    try {
      answer = await client.streamUri(token);
    } catch (problem) {
      // An unplugged camera is not one whose RTSP is off, and isn't asked seven times more.
      if (problem instanceof Silence && !hasAnswered) throw new Refusal(VIDEO_STOPPED);
    }
    if (answer) break;
    hasAnswered = true;
  }
  const url = answer.length <= 4096 && URL.canParse(answer) ? new URL(answer) : undefined;
  if (url && /^rtsps?:$/.test(url.protocol) && url.hostname && !url.hash) {
    return Object.assign(url, { hostname, username: '', password: '' }).href;
  }
  throw new Refusal(
    'Camera did not provide a usable network video feed. Enable RTSP and an H.264 video profile on the camera.',
    'camera-without-video',
  );
}
