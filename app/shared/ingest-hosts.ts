/** Where the platforms take streams in. The interface needs them before the service answers, so they stand here. */
export const ingestHosts = {
  youtube: 'a.rtmp.youtube.com',
  facebook: 'live-api-s.facebook.com',
  tiktok: 'push.tiktokcdn.com',
  twitch: 'live.twitch.tv',
} as const;
