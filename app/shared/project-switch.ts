/** Said before another project takes the place of this one. */
export const SONGS_STAY_BEHIND =
  'An opened project adds its songs and playlists to yours. A new one begins without those that you imported or wrote.';
