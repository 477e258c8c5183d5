import { clamp } from '../../../shared/clamp.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';

/** The browser's splitter has no more outputs. */
export const MOST_BROWSER_INPUTS = 32;

/** A source of sound for strips: a stream of the browser, or a feed of the desktop's own capture. */
export type MixerInput = {
  /** Channels count from 0. */
  connect(target: AudioNode, channel: number, input?: number): void;
  /** From a target that it doesn't feed too. */
  disconnect(target: AudioNode): void;
  readonly count: number;
  readonly alive: boolean;
  readonly stream?: MediaStream;
  close(): void;
};

export type NativeInputFeed = MixerInput & { readonly sampleRate: number };

/** Channels that are spread over splitters, each full before the next begins. */
export function bankedOutputs(banks: readonly AudioNode[]): Pick<MixerInput, 'connect' | 'disconnect'> {
  const width = banks[0]?.numberOfOutputs ?? 1;
  return {
    connect: (target, channel, input) => banks[Math.floor(channel / width)]?.connect(target, channel % width, input),
    disconnect(target) {
      for (const bank of banks) {
        try {
          bank.disconnect(target);
        } catch {
          // Another bank feeds it, or none does any more.
        }
      }
    },
  };
}

export const isLive = (stream: MediaStream | undefined): boolean =>
  stream?.getAudioTracks().some(({ readyState }) => readyState === 'live') ?? false;

export const channelCountOf = (stream: MediaStream): number =>
  clamp(stream.getAudioTracks()[0]?.getSettings().channelCount ?? 2, 1, MOST_BROWSER_INPUTS);

/** `owned`: its tracks end with it. A guest's go on. */
export function streamInput(context: AudioContext, stream: MediaStream, owned: boolean): MixerInput {
  const count = channelCountOf(stream);
  const source = context.createMediaStreamSource(stream);
  const splitter = new ChannelSplitterNode(context, { numberOfOutputs: count });
  // A guest's track doesn't tell its width. If it turns out to be mono, it is heard on both sides.
  const widened = new GainNode(context, { channelCount: count, channelCountMode: 'explicit' });
  source.connect(widened).connect(splitter);
  return {
    ...bankedOutputs([splitter]),
    count,
    stream,
    get alive() {
      return isLive(stream);
    },
    close() {
      source.disconnect();
      splitter.disconnect();
      if (owned) stopTracks(stream);
    },
  };
}
