/** Said before another project takes the place of this one. */
export const SONGS_STAY_BEHIND =
  'An opened project replaces the playlists that it has too; your others stay, and so do your songs. A new one begins without those that you imported or wrote.';
