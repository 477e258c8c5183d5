import type { Vst3Insert } from './vst3-chains.ts';

/** Frames of a block. Its samples are stereo, and interleaved. */
export const EFFECT_BLOCK = 1024;
export const INSTRUMENT_BLOCK = 256;
/** A block is played so many blocks after it began: the time for its way through the plug-ins. */
export const BLOCKS_LATE = 4;
export const MOST_BLOCK_EVENTS = 2048;

/** One class of an installed module. */
export type Vst3PluginInfo = Pick<Vst3Insert, 'path' | 'classId' | 'name' | 'vendor' | 'instrument'>;
export type Vst3SkippedPlugin = { readonly path: string; readonly name: string; readonly error: string };
export type Vst3ScanResult = {
  readonly plugins: readonly Vst3PluginInfo[];
  readonly errors: readonly Vst3SkippedPlugin[];
};
export type Vst3HostStatus = Vst3ScanResult & { readonly available: boolean; readonly scanning: boolean };

/** In samples. */
export type Vst3LoadReply = { readonly latency: number };

export type Vst3Parameter = {
  readonly id: number;
  readonly name: string;
  /** From 0 to 1. */
  readonly value: number;
  /** The value in the plug-in's own words. */
  readonly text: string;
  readonly readonly: boolean;
};

export const midiEventTypes = { noteOff: 0, noteOn: 1, control: 2, bend: 3 } as const;

export type InstrumentEvent = {
  /** The context's frame at which it is due. */
  readonly frame: number;
  readonly type: (typeof midiEventTypes)[keyof typeof midiEventTypes];
  readonly channel: number;
  /** The note or the controller. */
  readonly number: number;
  /** From 0 to 1. */
  readonly value: number;
};

/** `offset`: its frame within the block. */
export type Vst3MidiEvent = Omit<InstrumentEvent, 'frame'> & { readonly offset: number };

export type Vst3Transport = { readonly tempo: number; readonly beat: number; readonly playing: boolean };

export type Vst3Block = Partial<Vst3Transport> & {
  readonly pcm: Float32Array | readonly number[];
  readonly instrument?: boolean;
  readonly events?: readonly Vst3MidiEvent[];
};

/** What a processor on the audio thread asks of its plug-ins, by a port of its own. */
export type Vst3BlockMessage = { readonly id: number; readonly pcm: Float32Array };
export type InstrumentBlockMessage = Vst3BlockMessage &
  Vst3Transport & { readonly instrument: boolean; readonly events: readonly Vst3MidiEvent[] };
export type PluginAnswer = { readonly type: 'audio'; readonly id: number; readonly pcm: ArrayLike<number> };

export const editorGeometryFields = [
  ...['x', 'y', 'viewportWidth', 'viewportHeight'],
  ...['clipLeft', 'clipTop', 'clipRight', 'clipBottom'],
] as const;

/** In the page's pixels. What is seen of the editor is measured from its own corner. */
export type Vst3EditorGeometry = Readonly<Record<(typeof editorGeometryFields)[number], number>>;

export type Vst3EditorDockReply = {
  readonly docked: true;
  readonly width: number;
  readonly height: number;
  /** Counts up with whatever is turned in the editor. */
  readonly edits: number;
};

type Of<Op> = { readonly op: Op; readonly chain: string };
type OfPlugin<Op> = Of<Op> & { readonly index: number };

/** What a page asks of the computer's plug-ins. Each chain runs in a process of its own. */
export interface Vst3Bridge {
  (request: { readonly op: 'status' }): Promise<Vst3HostStatus>;
  (request: { readonly op: 'scan'; readonly retry: boolean }): Promise<Vst3ScanResult>;
  (request: Of<'load'> & { plugins: readonly Vst3Insert[]; sampleRate: number }): Promise<Vst3LoadReply>;
  (request: Of<'process'> & Vst3Block): Promise<Float32Array>;
  /**
   * Plays the blocks of a message port that leads to a processor, past the page, which may be busy. It lasts until the chain is closed or connected
   * anew, and fails with the first block that does.
   */
  (request: Of<'connect'> & { port: object }): Promise<void>;
  (request: Of<'state'>): Promise<readonly Vst3Insert[]>;
  (request: OfPlugin<'parameters'>): Promise<readonly Vst3Parameter[]>;
  /** Answers with the new value's text. */
  (request: OfPlugin<'parameter'> & { parameter: number; value: number }): Promise<string>;
  /** Without a `windowKey`, in the console's window. */
  (request: OfPlugin<'editor-dock'> & Vst3EditorGeometry & { windowKey?: string }): Promise<Vst3EditorDockReply>;
  (
    request:
      | Of<'close'>
      | OfPlugin<'editor'>
      | (OfPlugin<'bypass'> & { value: boolean })
      | (OfPlugin<'editor-dock'> & { hide: true }),
  ): Promise<true>;
}
