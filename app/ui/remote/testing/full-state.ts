import type { RemoteAreaView, RemoteStateSnapshot } from '../../../shared/remote-state.ts';

const named = (...names: readonly string[]) => names.map((name, place) => ({ id: `item-${place}`, name, value: 0.8 }));

const song = [
  'Blessed assurance, Jesus is mine!',
  'O what a foretaste of glory divine!',
  'Heir of salvation, purchase of God,',
  'born of his Spirit, washed in his blood.',
  'This is my story, this is my song,',
  'praising my Savior all the day long.',
];
const long = 'Thanksgiving and farewell for the Whitfield-Okonkwo family, with all the choirs';

const queues: RemoteAreaView = {
  name: 'Live control',
  enabled: true,
  uploadsEnabled: true,
  mode: 'playlist',
  revision: 'layers-1',
  selected: 'item-1',
  program: 'item-0',
  lyrics: true,
  programText: ['Blessed Assurance', ...song.slice(0, 2)].join('\n'),
  previewText: 'Psalm 23:1\nYahweh is my shepherd: I shall lack nothing.',
  items: named('Blessed Assurance', 'Psalm 23:1', long),
  pages: song.map((name, index) => ({ id: String(index), name, index, live: index === 0 })),
  library: named('Amazing Grace', long).map((item) => ({ ...item, detail: 'Hymn, 4 verses' })),
  backgrounds: named('Aurora Veil', 'Still Water').map((item) => ({ ...item, kind: 'Generated', detail: 'Worship' })),
  backgroundSelected: 'item-1',
  backgroundKind: 'All',
  backgroundTotal: 100,
  timers: named('Sermon'),
  effects: named('vignette', 'film grain'),
  quizzes: [{ id: 'quiz', name: 'Bible quiz', detail: 'Who built the ark?', index: 0, count: 3 }],
  scoreboards: [
    {
      id: 'board',
      name: 'Youth cup',
      detail: '1st half',
      homeName: 'Lions',
      awayName: 'Lambs',
      homeScore: 12,
      awayScore: 9,
    },
  ],
};

const lighting: RemoteAreaView = {
  name: 'Lighting console',
  master: 0.9,
  program: 'Warm wash',
  timeline: 'opener',
  position: 20_000,
  fixture: 'item-0',
  items: [
    { id: 'scene:warm', name: 'Warm wash', live: true },
    { id: 'scene:sermon', name: 'Sermon' },
    { id: 'timeline:opener', name: 'Timeline · Opener', duration: 90_000 },
  ],
  groups: named('Front', 'Back'),
  fixtures: named('Par 1', 'Par 2'),
  channels: named('Dimmer', 'Red'),
};

/** A computer with something in every catalog. `other`: in layer mode, and with its timeline paused. */
export const fullState = (other = false): RemoteStateSnapshot => ({
  queues: { ...queues, mode: other ? 'layer' : 'playlist' },
  lighting: { ...lighting, paused: other },
  audio: {
    name: 'Audio mixer',
    master: 1,
    monitor: 0.5,
    items: named('Pastor', 'Lead vocal', 'Piano', long, 'Guitar', 'Bass', 'Drums', 'Choir', 'Reverb').map(
      (channel, place) => ({ ...channel, pan: place === 2 ? -0.4 : 0, solo: place === 1, muted: place === 4 }),
    ),
  },
  streaming: { name: 'Streaming guests', live: true, items: named('Anna in Nairobi', long) },
});
