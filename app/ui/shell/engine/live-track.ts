/** Its device is there, and nobody has switched it off. */
export const isLiveTrack = ({ readyState, enabled }: MediaStreamTrack): boolean => readyState === 'live' && enabled;

export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
