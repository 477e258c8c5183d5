/*
 * Gives `playLevel` a `StateHouse`, the rules to play on it, and written sequences of deeds. A
 * line in a sequence begins with the name of an action, and each choice made for it follows after
 * ` › `: `a guest comes › Ann` is the action named `a guest comes` with Ann picked. These lines
 * are plain strings that no compiler checks, so a renamed action or choice has to be renamed here
 * too. Vitest lifts `vi.mock` above the imports, so the empty `Stage` is in place before the other
 * modules load.
 */
import { vi } from 'vitest';
import { playLevel } from './level.ts';
import { recallRules } from './recall-rules.ts';
import { StateHouse } from './state-house.ts';
import { stateRules } from './state-rules.ts';

// Pictures need a page. Nothing here draws one.
vi.mock('../../program/stage/stage.tsx', () => ({ Stage: () => null }));

/** Each sequence broke a rule once. */
const mended = [
  [
    'a guest comes › Ann',
    'a guest goes on or off air › Ann',
    'mixer › deleteMixerTrack › channels › 9',
    'a snapshot is saved and recalled',
  ],
  [
    'a guest comes › Ann',
    'a guest goes on or off air › Ann',
    'mixer › deleteMixerTrack › channels › 9',
    'a guest comes › Ben',
  ],
  [
    'a tab is opened › streaming',
    'outputs › setStreamingProgramSource › direct-camera',
    'streaming › sendPreviewToStream',
  ],
  ['library › libraryItemToCue › item 1'],
  [
    'phone › live › live.mode › layer',
    'phone › scoreboard › scoreboard.add',
    'phone › layer › layer.take',
    'phone › scoreboard › scoreboard.score › scoreboards 1 › 10 › home',
  ],
  ['a take of all strips begins or ends', 'a strip gets another input › strip 8 › {"mode":"stereo"}'],
  ['a take of all strips begins or ends', 'a guest comes › Ann'],
  [
    'mixer › saveAudioScene',
    'a strip gets another input › strip 8 › {"mode":"stereo"}',
    'a take of all strips begins or ends',
    'a mixer scene is recalled › 1',
  ],
  [
    'a snapshot is saved',
    'a strip gets another input › strip 8 › {"mode":"stereo"}',
    'a take of all strips begins or ends',
    'a snapshot is recalled › 1',
  ],
  ['library › patchSongDraft › {"title":"Te Deum"}', 'the page is loaded anew'],
  // The layers on Program meant the default camera, and that was forgotten.
  [
    'program › offerActiveCamera › [{"deviceId":"camera-1","label":"Camera 1"}]',
    'program › setLiveMode › layer',
    'program › takeSelected',
    'the page is loaded anew',
  ],
  ['a template is saved', 'a song is written', 'a template is recalled › 1'],
  ['another account signs in', 'the page is loaded anew'],
  ['a snapshot is saved', 'the loudspeakers are opened or closed', 'a snapshot is recalled › 1'],
  ['a snapshot is saved', 'the stream begins with a direct camera', 'a snapshot is recalled › 1'],
  ...['a snapshot is recalled › 1', 'a recall is taken back'].map((last) => [
    ...['a snapshot is saved', 'a snapshot is recalled › 1', 'the mixer starts or stops'],
    ...['a speaker comes › to a muted bus', last],
  ]),
  [
    ...['a snapshot is saved', 'a snapshot is recalled › 1', 'the mixer starts or stops'],
    ...['a speaker comes › to the master', 'a recall is taken back'],
  ],
  ['a snapshot is saved', 'the mixer starts or stops', 'a snapshot is recalled › 1'],
  ['the mixer starts or stops', 'a speaker comes › to a muted bus', 'another account signs in'],
  // What a recall had brought, and its end taken away, a scene brought back by hand.
  [
    ...['the mixer starts or stops', 'a template is saved', 'a snapshot is saved', 'a speaker comes › to the master'],
    ...['a snapshot is saved', 'another account signs in', 'mixer › saveAudioScene', 'another account signs in'],
    ...['a snapshot is recalled › 1', 'a snapshot is recalled › 2', 'a recall is taken back'],
    ...['a template is recalled › 1', 'a mixer scene is recalled › 1', 'a recall is taken back'],
  ],
  ['a guest comes › Ann', 'program › chooseGuestBackground › 1 › Hosanna', 'the page is loaded anew'],
];

/** In the middle of a service, with all that a recall could take away. */
const underWay = [
  ...['a song is written', 'another account signs in', 'the mixer starts or stops'],
  ...['a template is saved', 'a snapshot is saved', 'a song is written', 'a speaker comes › to a muted bus'],
  ...['the loudspeakers are opened or closed', 'the stream begins with a direct camera'],
];
/**
 * Names of actors without their choices. The pattern cuts from the first ` › ` to the end, so `a
 * speaker comes › to a muted bus` becomes `a speaker comes`, while a line without the sign, such
 * as `the mixer starts or stops`, stays whole. A name that stands twice in `underWay`, such as `a
 * song is written`, stands twice here as well.
 */
const whoRecalls = [
  ...underWay.map((line) => line.replace(/ › .*/, '')),
  ...['streaming', 'outputs', 'mixer', 'library', 'queue', 'a mixer scene is recalled', 'a template is recalled'],
  ...['a snapshot is recalled', 'a recall is taken back', 'a file is opened'],
];

// The same rules get two beginnings: one with no lines and no `actors`, and one that starts from
// `underWay` and names `whoRecalls` as its actors. The seeds are written out and not drawn at
// random, so every run of the test is handed the same four.
playLevel(
  {
    // A function and not a finished house: each call builds a new one, so nothing done in one
    // house is carried into the next through this object.
    open: () => new StateHouse(),
    rules: [...stateRules, ...recallRules],
    length: 60,
    beginnings: [{ lines: [] }, { lines: underWay, actors: whoRecalls }],
  },
  { seeds: [1, 2, 3, 4], steps: 2000, mended },
);
