/** Its device is there, and nobody has switched it off. */
export const isLiveTrack = ({ readyState, enabled }: MediaStreamTrack): boolean => readyState === 'live' && enabled;
