/*
 * Puts effects on the stream's stereo input: built-in ones and then VST3 plugins, in series
 * between the processor's `insertInput` and `insertOutput`. Both lists live in the shell's
 * streaming state, which the two racks read, watch and write through small adapters. `StreamAudio`
 * calls `attach` when it makes its processor and when it connects a source. The first call that
 * wants the inserts builds the chain, and the sound crosses over from the dry way once the alarm
 * has rung. The snapshot section captures and restores the same state.
 */
import { Alarm } from '../../../shared/waiting.ts';
import { BuiltinRack } from '../../effects/engine/builtin-rack.ts';
import { type Vst3Library, vst3Library } from '../../effects/engine/vst3-library.ts';
import { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import { type InsertRack, inSeries } from '../../mixer/engine/insert-rack.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import {
  isStereoInserts,
  noStereoInserts,
  type StreamStereoInsertsSnapshot,
  streamStereoRackId,
  validateStreamStereoInserts,
} from '../model/stereo-inserts.ts';
import { isOnAir } from '../model/streaming-state.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { type StreamAudioProcessor, setStereoInsertMode } from './stream-audio-processor.ts';

/** A new chain needs a moment to fill, in which the dry sound goes on. */
const SETTLE_MS = 40;

const STEREO_INPUT = 'Stereo input';

/** The effects on the stream's stereo input. The master bus has its own, and passes these dry. */
export class StreamStereoInsertRack implements Engine {
  readonly builtin: BuiltinRack;
  readonly vst: Vst3Rack;
  /** All that the sound passes between send and return. */
  readonly #inserts: InsertRack;
  /**
   * Goes from none to settling to ready, and not back. A build that throws leaves it at none, so a
   * later `attach` tries again.
   */
  #build: 'none' | 'settling' | 'ready' = 'none';
  #isWanted = false;
  readonly #settling = new Alarm();

  constructor(shell: Shell, library: Vst3Library) {
    const inserts = () => shell.state.streaming.stereoInserts;
    this.builtin = new BuiltinRack({
      get: () => ({ [streamStereoRackId]: inserts().effects }),
      subscribe: (listener) => shell.watch((state) => state.streaming.stereoInserts.effects, listener),
      // Effects and plugins sit in one object: the present plugins are written along, or a change
      // of effects would drop them.
      set: (_, effects) => shell.run(changeStreaming, { stereoInserts: { ...inserts(), effects } }),
    });
    this.vst = new Vst3Rack(library, {
      get: () => ({ [streamStereoRackId]: inserts().plugins }),
      subscribe: (listener) => shell.watch((state) => state.streaming.stereoInserts.plugins, listener),
      set: (_, plugins) => shell.run(changeStreaming, { stereoInserts: { ...inserts(), plugins } }),
      warn: (_, sentence) => shell.say(`${STEREO_INPUT}: ${sentence}`),
    });
    this.#inserts = inSeries([this.builtin, this.vst]);
  }

  /** The chain is built when it is first wanted, and stays. A production has one processor. */
  attach(processor: StreamAudioProcessor, insertsOn: boolean): void {
    // Kept for the alarm: the source may change while the chain settles, and then the latest wish
    // counts, not the one that started the build.
    this.#isWanted = insertsOn;
    setStereoInsertMode(processor, insertsOn, this.#build === 'ready');
    if (!insertsOn || this.#build !== 'none') return;
    try {
      const { context, insertInput, insertOutput } = processor;
      this.#inserts.attach(context, streamStereoRackId, insertInput).connect(insertOutput);
      // Set only after the connection has succeeded, and before the alarm, so that a second call
      // meanwhile doesn't build again.
      this.#build = 'settling';
      this.#settling.set(SETTLE_MS, () => {
        this.#build = 'ready';
        // At 0 ms the send opens and the dry way stays at 1. At 40 ms this call sets the return to
        // 1 and the dry way to 0, unless the master was chosen meanwhile.
        this.attach(processor, this.#isWanted);
      });
    } catch (problem) {
      this.builtin.message.set(`Stereo effects bypassed: ${sentenceOf(problem, 'they could not be started')}`);
    }
  }

  close(): void {
    // Stopped first, or the alarm could still call `attach` on a closed rack.
    this.#settling.stop();
    this.#inserts.detach(streamStereoRackId);
    this.vst.close();
  }
}

export const streamStereoRack: EngineMaker<StreamStereoInsertRack> = (shell, _, engines) =>
  new StreamStereoInsertRack(shell, engines.get(vst3Library));

export const stereoInsertsSection = (
  shell: Shell,
  { vst }: StreamStereoInsertRack,
): SnapshotParticipant<StreamStereoInsertsSnapshot> => ({
  renew: isStereoInserts.renew,
  phase: 1,
  optional: true,
  prepareCapture: () => vst.state(),
  capture: () => shell.state.streaming.stereoInserts,
  validate: validateStreamStereoInserts,
  blank: () => noStereoInserts,
  restore({ effects, plugins }) {
    // Viewers keep their sound.
    if (isOnAir(shell.state.streaming)) return;
    shell.run(changeStreaming, { stereoInserts: { effects, plugins } });
    return vst.restore(() => STEREO_INPUT);
  },
});
