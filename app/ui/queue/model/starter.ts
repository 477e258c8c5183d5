import { type Cue, cueAccentColors } from './cue.ts';
import type { LayerStackEntry } from './layer-stack.ts';

export const starterSong: Cue = {
  id: 'song-1',
  label: 'S01',
  type: 'song',
  title: 'Blessed Assurance',
  reference: 'Verse 2',
  content: 'Perfect submission, perfect delight,\nVisions of rapture now burst on my sight;',
  accent: cueAccentColors.song,
};

export const starterPsalm: Cue = {
  id: 'bible-1',
  label: 'B03',
  type: 'bible',
  title: 'Psalm 23:1-3',
  reference: 'WEB',
  content: 'Yahweh is my shepherd: I shall lack nothing.\nHe restores my soul.',
  accent: cueAccentColors.bible,
};

const welcomeLoop: Cue = {
  id: 'media-1',
  label: 'M08',
  type: 'media',
  title: 'Welcome Loop',
  reference: 'Motion 16:9',
  content: 'Sunday Celebration\nService begins at 10:30 AM',
  accent: cueAccentColors.media,
};

const prayerNight: Cue = {
  id: 'announce-1',
  label: 'A02',
  type: 'announcement',
  title: 'Prayer Night',
  reference: 'Lower Third',
  content: 'Wednesday Prayer Night\n7:00 PM in the main hall',
  accent: cueAccentColors.announcement,
};

/** What a new operator finds: a small service that can be taken at once. */
export const starterQueueCues: readonly [Cue, Cue, Cue, Cue] = [starterSong, starterPsalm, welcomeLoop, prayerNight];

export const starterLayerStack: readonly LayerStackEntry[] = [
  {
    id: 'camera',
    name: 'Camera Feed',
    kind: 'Browser camera / capture (NDI incomplete)',
    enabled: true,
    opacity: 86,
    blend: 'Normal',
  },
  { id: 'motion', name: 'Motion Background', kind: 'Video', enabled: true, opacity: 72, blend: 'Screen' },
  { id: 'lyrics', name: 'Lyrics / Bible', kind: 'Text Engine', enabled: true, opacity: 100, blend: 'Normal' },
  { id: 'lower', name: 'Lower Third', kind: 'Graphic', enabled: false, opacity: 94, blend: 'Normal' },
  { id: 'overlay', name: 'Pastor Notes', kind: 'Overlay', enabled: false, opacity: 65, blend: 'Multiply' },
];
