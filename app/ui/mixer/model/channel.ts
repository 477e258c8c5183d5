import {
  isFlag,
  isListOf,
  isNumber,
  isOneOf,
  isOptional,
  isRecordOf,
  isText,
  isWithin,
} from '../../../shared/check.ts';

/** One band of a channel's equaliser. */
export type EqBand = {
  readonly id: string;
  readonly enabled: boolean;
  readonly type: 'peaking' | 'lowshelf' | 'highshelf' | 'highpass' | 'lowpass' | 'notch' | 'bandpass';
  /** Hz. */
  readonly frequency: number;
  /** dB. */
  readonly gain: number;
  readonly q: number;
};

/** One mixer channel. Times in seconds, levels in dB unless they are called linear. */
export type AudioChannel = {
  readonly id: string;
  readonly name: string;
  /** `primary`, `none`, `device:<id>` or `guest:<id>`. */
  readonly inputSource: string;
  /** Counts from 0. */
  readonly inputIndex: number;
  readonly mode: 'mono' | 'stereo';
  /** Without it no input is connected. */
  readonly armed: boolean;
  /** Linear, 0 to 2. */
  readonly gain: number;
  readonly phase: boolean;
  /** Hz. */
  readonly hpf: number;
  readonly eq: readonly EqBand[];
  readonly compressor: {
    readonly threshold: number;
    readonly ratio: number;
    readonly attack: number;
    readonly release: number;
    readonly knee: number;
    readonly makeupGain: number;
    readonly bypass: boolean;
  };
  readonly gate: {
    readonly threshold: number;
    /** Linear gain of the closed gate. */
    readonly range: number;
    readonly attack: number;
    readonly hold: number;
    readonly release: number;
    readonly bypass: boolean;
  };
  readonly deEsser: {
    readonly threshold: number;
    readonly frequency: number;
    readonly bandwidth: number;
    readonly reduction: number;
    readonly bypass: boolean;
  };
  /** -1, left, to 1. */
  readonly pan: number;
  /** Linear, 0 to 1.25. */
  readonly fader: number;
  readonly mute: boolean;
  readonly solo: boolean;
  readonly monitor: boolean;
  readonly auxSend: number;
  readonly color: string;
  readonly icon: string;
  readonly linkedTo?: string;
  readonly separatorAfter?: boolean;
};

/** What a channel listens to. A change of it needs a device, and can fail. */
export type ChannelInput = Pick<AudioChannel, 'inputSource' | 'inputIndex' | 'mode' | 'armed'>;

export const inputOf = ({ inputSource, inputIndex, mode, armed }: AudioChannel): ChannelInput => ({
  inputSource,
  inputIndex,
  mode,
  armed,
});

/** How many sides it has. */
export const widthOf = ({ mode }: Pick<AudioChannel, 'mode'>): 1 | 2 => (mode === 'stereo' ? 2 : 1);

/** The wanted channels, but where one's input is unavailable, with the input that its strip had. */
export const keepingUnavailable = (
  wanted: readonly AudioChannel[],
  unavailable: readonly AudioChannel[],
  present: readonly AudioChannel[],
): readonly AudioChannel[] =>
  wanted.map((channel) => {
    const isSame = ({ id }: AudioChannel) => id === channel.id;
    const had = unavailable.some(isSame) && present.find(isSame);
    if (!had) return channel;
    // Somebody else's microphone isn't opened in its place.
    const mute = channel.mute || (had.mute && had.inputSource !== channel.inputSource);
    return { ...channel, ...inputOf(had), mute };
  });

/** What is heard of the room through it. `mainDeviceId`: the device of the main input, which a channel may also name. */
export const openInputs = (channel: AudioChannel, mainDeviceId = ''): readonly string[] => {
  const { armed, mute, fader, inputSource, inputIndex } = channel;
  if (!armed || mute || fader === 0 || inputSource === 'none') return [];
  const source = inputSource === `device:${mainDeviceId}` ? 'primary' : inputSource;
  return Array.from({ length: widthOf(channel) }, (_, side) => `${source} ${inputIndex + side}`);
};

const isEqBand = isRecordOf<EqBand>({
  id: isText,
  enabled: isFlag,
  type: isOneOf(['peaking', 'lowshelf', 'highshelf', 'highpass', 'lowpass', 'notch', 'bandpass']),
  frequency: isNumber,
  gain: isNumber,
  q: isNumber,
});

/** For the store and for project files alike: what one takes, the other must. */
export const isInputIndex = (value: unknown): value is number => Number.isInteger(value);

export const isAudioChannel = isRecordOf<AudioChannel>({
  id: isText,
  name: isText,
  inputSource: isText,
  inputIndex: isInputIndex,
  mode: isOneOf(['mono', 'stereo']),
  armed: isFlag,
  gain: isNumber,
  phase: isFlag,
  hpf: isNumber,
  eq: isListOf(isEqBand),
  compressor: isRecordOf<AudioChannel['compressor']>({
    threshold: isNumber,
    ratio: isNumber,
    attack: isNumber,
    release: isNumber,
    knee: isNumber,
    makeupGain: isNumber,
    bypass: isFlag,
  }),
  gate: isRecordOf<AudioChannel['gate']>({
    threshold: isNumber,
    range: isNumber,
    attack: isNumber,
    hold: isNumber,
    release: isNumber,
    bypass: isFlag,
  }),
  deEsser: isRecordOf<AudioChannel['deEsser']>({
    threshold: isNumber,
    frequency: isNumber,
    bandwidth: isNumber,
    reduction: isNumber,
    bypass: isFlag,
  }),
  pan: isWithin(-1, 1),
  fader: isWithin(0, 1.25),
  mute: isFlag,
  solo: isFlag,
  monitor: isFlag,
  auxSend: isNumber,
  color: isText,
  icon: isText,
  linkedTo: isOptional(isText),
  separatorAfter: isOptional(isFlag),
});

export const MOST_CHANNELS = 2048;

const colors = ['#42d392', '#70a7ff', '#f6c85f', '#ff7a90', '#a78bfa', '#34d399'] as const;

export function defaultChannelEq(): readonly EqBand[] {
  const band = (id: string, type: EqBand['type'], frequency: number, q: number): EqBand => ({
    id,
    enabled: true,
    type,
    frequency,
    gain: 0,
    q,
  });
  return [
    band('low-cut', 'highpass', 80, 0.7),
    band('low-shelf', 'lowshelf', 160, 0.8),
    band('low-mid', 'peaking', 450, 1.1),
    band('high-mid', 'peaking', 1400, 1.1),
    band('presence', 'peaking', 4200, 1.2),
    band('air', 'highshelf', 10_000, 0.8),
  ];
}

/** `index` counts from 0. What the saved record has takes the default's place, whole. */
export function defaultAudioChannel(index: number, saved: Partial<AudioChannel> = {}): AudioChannel {
  const channel: AudioChannel = {
    id: `audio-channel-${index + 1}`,
    name: `CH ${String(index + 1).padStart(2, '0')}`,
    inputSource: 'primary',
    inputIndex: index,
    mode: 'mono',
    armed: index < 8,
    gain: 1,
    phase: false,
    // Out of the way: the equaliser cuts already, and two cuts take the bass away.
    hpf: 20,
    eq: defaultChannelEq(),
    compressor: {
      threshold: -22,
      ratio: 3,
      attack: 0.012,
      release: 0.22,
      knee: 12,
      makeupGain: 0,
      bypass: false,
    },
    gate: { threshold: -54, range: 0.16, attack: 0.012, hold: 0.08, release: 0.18, bypass: true },
    deEsser: { threshold: -24, frequency: 6500, bandwidth: 1.6, reduction: 4, bypass: true },
    pan: 0,
    fader: 0.82,
    mute: false,
    solo: false,
    monitor: false,
    auxSend: 0,
    color: colors[index % colors.length] ?? colors[0],
    icon: 'Mic',
  };
  const present = Object.entries(saved).filter(([, value]) => value !== undefined && value !== null);
  return { ...channel, ...Object.fromEntries(present) };
}

/** Nobody has given it a name of its own. */
export const isUnnamed = ({ name }: AudioChannel): boolean => /^CH \d{2,}$/.test(name);

/** Buses, returns and songs carry what has been shaped already: nothing of theirs is at work until somebody asks for it. */
export const flatChannel = (channel: AudioChannel): AudioChannel => ({
  ...channel,
  hpf: 20,
  eq: channel.eq.map((band) => (band.type === 'highpass' ? { ...band, enabled: false } : band)),
  compressor: { ...channel.compressor, bypass: true },
});

/** Recalled channels, with the solos that are on now. One that came back from a store would silence the room unseen. */
export function withPresentSolos(
  recalled: readonly AudioChannel[],
  present: readonly AudioChannel[],
): readonly AudioChannel[] {
  const soloed = new Set(present.filter(({ solo }) => solo).map(({ id }) => id));
  return recalled.map((channel) =>
    channel.solo === soloed.has(channel.id) ? channel : { ...channel, solo: soloed.has(channel.id) },
  );
}

export const withoutSolos = (channels: readonly AudioChannel[]): readonly AudioChannel[] =>
  withPresentSolos(channels, []);

/** What a new mixer has. */
export const usualChannels: readonly AudioChannel[] = Array.from({ length: 48 }, (_, index) =>
  defaultAudioChannel(index),
);

/** So many channels, with the saved ones first. One beside them gets an id that none of them has. */
export function buildChannelList(
  count: number,
  saved: readonly Partial<AudioChannel>[],
  newId: (prefix: string) => string,
): readonly AudioChannel[] {
  const length = Math.min(MOST_CHANNELS, Math.max(1, Math.floor(count)));
  const ids = new Set(saved.map(({ id }) => id));
  const channels: AudioChannel[] = [];
  for (let index = 0; index < length; index += 1) {
    const known = saved[index];
    const channel = defaultAudioChannel(index, known);
    if (known || saved.length === 0) {
      channels.push(channel);
      continue;
    }
    let id = newId('audio-channel');
    while (ids.has(id)) id = newId('audio-channel');
    ids.add(id);
    channels.push({ ...channel, id });
  }
  return channels;
}
