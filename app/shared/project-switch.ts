/** Said before another project takes the place of this one. */
export const SONGS_STAY_BEHIND =
  'The songs that you imported or wrote belong to this project, and leave the library with it.';
