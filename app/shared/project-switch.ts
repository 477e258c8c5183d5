/** Said before another project takes the place of this one. */
export const SONGS_STAY_BEHIND =
  'Another project has its own playlists, lights and mixer; those of a new one are empty. Songs stay. Whatever else anybody has changed here since the last save to a file may be lost.';
