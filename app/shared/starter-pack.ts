/** The sounds that come with the program: eight drums, and four grooves of two bars whose names end in their tempo. */
export const studioStarterPack = [
  'kick',
  'snare',
  'hat',
  'open-hat',
  'clap',
  'tom',
  'shaker',
  'cymbal',
  'worship-groove-80',
  'pop-groove-100',
  'dance-groove-120',
  'half-time-140',
] as const;

export type StarterSound = (typeof studioStarterPack)[number];

export const starterSoundPath = (name: StarterSound): string => `/audio/song-pack/${name}.wav`;
