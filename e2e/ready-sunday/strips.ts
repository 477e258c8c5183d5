import { newBuiltinInsert } from '../../app/ui/effects/model/builtin-insert.ts';
import type { EffectKind } from '../../app/ui/effects/model/effect-catalog.ts';
import { startingPoints } from '../../app/ui/effects/model/starting-points.ts';
import { type AudioChannel, defaultAudioChannel } from '../../app/ui/mixer/model/channel.ts';
import type { ChannelRoute } from '../../app/ui/mixer/model/routing.ts';

type Strip = {
  readonly name: string;
  readonly fader: number;
  readonly pan?: number;
  /** How much of it the hall's reverb gets. */
  readonly toHall?: number;
  /** The program's own effects, each at one of its starting points. */
  readonly effects?: readonly (readonly [EffectKind, point: string])[];
};

/** As the desk's inputs are wired. */
const wired: readonly Strip[] = [
  {
    name: 'Pastor',
    fader: 0.6,
    effects: [
      ['studio-gate', 'Speech cleanup'],
      ['equalizer', 'Vocal clarity'],
    ],
  },
  {
    ...{ name: 'Lead vocal', fader: 0.8, toHall: 0.3 },
    effects: [
      ['equalizer', 'Vocal clarity'],
      ['studio-compressor', 'Vocal control'],
      ['de-esser', 'Gentle vocal'],
    ],
  },
  { name: 'Choir', fader: 0.62, pan: 0.15, toHall: 0.5 },
  { name: 'Piano', fader: 0.7, pan: -0.3, toHall: 0.15 },
  { name: 'Guitar', fader: 0.55, pan: 0.35, effects: [['chorus', 'Subtle']] },
  { name: 'Bass', fader: 0.66, effects: [['studio-compressor', 'Gentle bus glue']] },
  { name: 'Drum', fader: 0.6 },
];

const channels: readonly AudioChannel[] = [
  ...wired.map(({ name, fader, pan = 0 }, place) => defaultAudioChannel(place, { name, fader, pan, armed: true })),
  defaultAudioChannel(wired.length, {
    ...{ name: 'Hall', mode: 'stereo', inputSource: 'none', armed: true, fader: 0.7 },
  }),
];
const idOf = (wanted: string): string => channels.find(({ name }) => name === wanted)?.id ?? '';

const hall: ChannelRoute = {
  ...{ bus: 'master', group: '', sends: {}, role: 'send' },
  receives: Object.fromEntries(wired.map(({ name, toHall = 0 }) => [idOf(name), { level: toHall, pre: false }])),
};

const chainOf = (name: string, effects: NonNullable<Strip['effects']>) =>
  effects.map(([kind, point], place) => {
    const insert = newBuiltinInsert(kind, () => `${idOf(name)}-${place}`);
    return { ...insert, values: startingPoints(kind)[point] ?? insert.values };
  });

/** A desk with the pastor and the band, and a hall that they sound in. */
export const strips = {
  channels,
  routing: { version: 1, routing: { buses: [], groups: [], channels: { [idOf('Hall')]: hall } } },
  inserts: {
    eqBypass: {},
    chains: {
      ...Object.fromEntries(wired.map(({ name, effects = [] }) => [idOf(name), chainOf(name, effects)])),
      [idOf('Hall')]: chainOf('Hall', [['reverb', 'Wide hall']]).map((insert) => ({
        ...insert,
        values: { ...insert.values, mix: 1 },
      })),
    },
  },
};
