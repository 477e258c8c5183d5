import { type BuiltinInsert, newBuiltinInsert, wetInsert } from '../../effects/model/builtin-insert.ts';
import { type AudioChannel, defaultAudioChannel, flatChannel } from './channel.ts';
import type { AudioRouting, ChannelRoute, Send, TrackRole } from './routing.ts';

type MixerLayout = {
  readonly channels: readonly AudioChannel[];
  readonly routing: AudioRouting;
  /** The built-in effects of each channel that has some. */
  readonly chains: Readonly<Record<string, readonly BuiltinInsert[]>>;
};

const strips: readonly { readonly name: string; readonly role: TrackRole; readonly separatorAfter?: true }[] = [
  { name: 'Track 1', role: 'track' },
  { name: 'Track 2', role: 'track' },
  { name: 'Track 3', role: 'track' },
  { name: 'Track 4', role: 'track', separatorAfter: true },
  { name: 'Bus 1', role: 'bus' },
  { name: 'Bus 2', role: 'bus', separatorAfter: true },
  { name: 'Reverb', role: 'send' },
  { name: 'Delay', role: 'send' },
];

/** The mixer of a new project: four tracks into two buses, with a reverb and a delay to send them to. */
export function defaultMixerLayout(newId: () => string): MixerLayout {
  const channels = strips.map(({ name, role, separatorAfter }, index) => ({
    ...(role === 'track'
      ? defaultAudioChannel(index, { name, mode: 'mono' })
      : flatChannel(defaultAudioChannel(index, { name, mode: 'stereo' }))),
    inputSource: 'none',
    armed: false,
    fader: 1,
    ...(separatorAfter && { separatorAfter }),
  }));
  const idOf = (name: string): string => channels.find((channel) => channel.name === name)?.id ?? '';
  const tracks = strips.filter(({ role }) => role === 'track').map(({ name }) => idOf(name));
  const fromTracks = (level: number): Readonly<Record<string, Send>> =>
    Object.fromEntries(tracks.map((track) => [track, { level, pre: false }]));

  const routes = strips.map(({ name, role }): [string, ChannelRoute] => [
    idOf(name),
    {
      bus: 'master',
      group: '',
      sends: {},
      masterEnabled: role !== 'track',
      role,
      ...(role !== 'track' && { receives: fromTracks(role === 'bus' ? 0.5 : 0) }),
    },
  ]);
  const wet = (kind: 'reverb' | 'delay'): readonly BuiltinInsert[] => [wetInsert(newBuiltinInsert(kind, newId))];
  return {
    channels,
    routing: { buses: [], groups: [], channels: Object.fromEntries(routes) },
    chains: { [idOf('Reverb')]: wet('reverb'), [idOf('Delay')]: wet('delay') },
  };
}
