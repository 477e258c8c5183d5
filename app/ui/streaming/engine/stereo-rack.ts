import { BuiltinRack } from '../../effects/engine/builtin-rack.ts';
import type { InsertRack } from '../../mixer/engine/insert-rack.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import {
  noStereoInserts,
  type StreamStereoInsertsSnapshot,
  streamStereoRackId,
  validateStreamStereoInserts,
} from '../model/stereo-inserts.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { type StreamAudioProcessor, setStereoInsertMode } from './stream-audio-processor.ts';

/** A new chain needs a moment to fill, in which the dry sound goes on. */
const SETTLE_MS = 40;

/** The effects on the stream's stereo input. The master bus has its own, and passes these dry. */
export class StreamStereoInsertRack implements Engine {
  readonly builtin: BuiltinRack;
  /** All that the sound passes between send and return. */
  readonly #inserts: InsertRack;
  #build: 'none' | 'settling' | 'ready' = 'none';
  #isWanted = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(shell: Shell) {
    const inserts = () => shell.state.streaming.stereoInserts;
    this.builtin = new BuiltinRack({
      get: () => ({ [streamStereoRackId]: inserts().effects }),
      subscribe: (listener) => shell.watch((state) => state.streaming.stereoInserts.effects, listener),
      set: (_, effects) => shell.run(changeStreaming, { stereoInserts: { ...inserts(), effects } }),
    });
    this.#inserts = this.builtin;
  }

  /** The chain is built when it is first wanted, and stays. A production has one processor. */
  attach(processor: StreamAudioProcessor, insertsOn: boolean): void {
    this.#isWanted = insertsOn;
    setStereoInsertMode(processor, insertsOn, this.#build === 'ready');
    if (!insertsOn || this.#build !== 'none') return;
    try {
      const { context, insertInput, insertOutput } = processor;
      this.#inserts.attach(context, streamStereoRackId, insertInput).connect(insertOutput);
      this.#build = 'settling';
      this.#timer = setTimeout(() => {
        this.#build = 'ready';
        this.attach(processor, this.#isWanted);
      }, SETTLE_MS);
    } catch (problem) {
      this.builtin.message.set(`Stereo effects bypassed: ${sentenceOf(problem, 'they could not be started')}`);
    }
  }

  close(): void {
    clearTimeout(this.#timer);
    this.#inserts.detach(streamStereoRackId);
  }
}

export const streamStereoRack: EngineMaker<StreamStereoInsertRack> = (shell) => new StreamStereoInsertRack(shell);

export const stereoInsertsSection = (shell: Shell): SnapshotParticipant<StreamStereoInsertsSnapshot> => ({
  phase: 1,
  optional: true,
  capture: () => shell.state.streaming.stereoInserts,
  validate: validateStreamStereoInserts,
  blank: () => noStereoInserts,
  restore: ({ effects, plugins }) => void shell.run(changeStreaming, { stereoInserts: { effects, plugins } }),
});
