/*
 * Wires one insert between an input trim and an output trim, with a dry way beside a wet one. The
 * wet way runs through an AudioWorkletNode if the kind's script is loaded in this context,
 * otherwise through the kind's recipe, or straight on if there is none. Edits come in by `become`,
 * which glides the patch and posts the values to the processor, or answers false so that the
 * caller builds another stage. Reports return over the port into the fields and the listener.
 */
import { dbToGain } from '../../../shared/decibels.ts';
import { sameContent } from '../../../shared/keep.ts';
import type {
  DenoiseAction,
  RestorationTelemetry,
  StudioProcessorCommand,
  StudioProcessorOptions,
  StudioProcessorReport,
} from '../../audio/studio-processor.ts';
import { hasWorklet } from '../../audio/worklet-loader.ts';
import {
  type BuiltinInsert,
  type EffectValues,
  effectValues,
  isNoiseProfile,
  type NoiseProfile,
} from '../model/builtin-insert.ts';
import { type EffectKind, effectCatalog } from '../model/effect-catalog.ts';
import { effectLatency } from '../model/latency.ts';
import { Patch } from './patch.ts';
import { recipeOf } from './recipes/recipes.ts';

/** The script that holds the kind's processor, if it has one. */
export function workletOf(kind: EffectKind) {
  const { runsOn } = effectCatalog[kind];
  return runsOn === 'nodes' ? undefined : runsOn;
}

export type StageListener = {
  readonly onMessage: (sentence: string) => void;
  /** Learnt, or cleared. */
  readonly onProfile: (insertId: string, profile: NoiseProfile | undefined) => void;
};

/** One insert at work: input trim, a dry and a wet way, output trim. Without its processor it passes the sound on, as late as it would with it. */
export class InsertStage {
  readonly input: AudioNode;
  readonly output: AudioNode;
  /** The processor's last words. */
  reduction = 0;
  telemetry: RestorationTelemetry | undefined;
  #insert: BuiltinInsert;
  readonly #patch: Patch<EffectValues>;
  readonly #processor: AudioWorkletNode | undefined;
  /**
   * Once set it stays set. The wet and dry gains read it whenever the patch glides, so later edits
   * keep a failed stage dry.
   */
  #hasFailed = false;

  constructor(context: BaseAudioContext, insert: BuiltinInsert, listener: StageListener) {
    const { kind, profile } = insert;
    const values = effectValues(insert);
    const patch = new Patch(context, values);
    this.#insert = insert;
    this.#patch = patch;
    this.input = patch.gain(({ input = 0 }) => dbToGain(input));
    this.output = patch.gain(({ output = 0 }) => dbToGain(output));

    // From samples to seconds, as a DelayNode wants it: 480 samples at 48,000 Hz give 0.01.
    const latency = effectLatency(kind, context.sampleRate) / context.sampleRate;
    const inStep = latency > 0 ? this.input.connect(patch.delay(latency)) : this.input;
    const wet = patch.gain(({ mix = 1 }) => (this.#hasFailed ? 0 : mix));
    const { isLaidOver } = effectCatalog[kind];
    // A mix of 0.3 gives 0.3 wet and 0.7 dry. An effect that is laid over keeps its dry sound
    // whole.
    const dry = patch.gain(({ mix = 1 }) => (this.#hasFailed || isLaidOver ? 1 : 1 - mix));
    // A processor may fail, and a phaser feeds back here.
    if (latency > 0 || 'mix' in values || workletOf(kind)) inStep.connect(dry).connect(this.output);
    wet.connect(this.output);

    if (!this.#canProcess()) {
      // Without a recipe the wet way takes the delayed input too, so that both ways stay in step.
      (recipeOf(kind)?.(patch, this.input, dry) ?? inStep).connect(wet);
      return;
    }
    this.#processor = new AudioWorkletNode(context, `corvellan-${workletOf(kind)}`, {
      outputChannelCount: [2],
      processorOptions: { kind, values, profile } satisfies StudioProcessorOptions,
    });
    // The processor gets the undelayed input, since the delay on the dry way already makes up for
    // its latency.
    this.input.connect(patch.own(this.#processor)).connect(wet);
    this.#processor.port.onmessage = ({ data }) => this.#hear(data, listener);
    this.#processor.onprocessorerror = () => {
      this.#hasFailed = true;
      this.reduction = 0;
      this.telemetry = undefined;
      // The values are the same, but the gains now read the failure: wet glides to 0 and dry to 1.
      patch.glideTo(effectValues(this.#insert));
      listener.onMessage(`${effectCatalog[kind].name} bypassed after a processor error; dry audio is preserved.`);
    };
  }

  get insert(): BuiltinInsert {
    return this.#insert;
  }

  get takesCommands(): boolean {
    return this.#processor !== undefined && !this.#hasFailed;
  }

  /** Becomes the insert if that needs no other nodes, and answers whether it has. */
  become(insert: BuiltinInsert): boolean {
    const before = this.#insert;
    if (insert.id !== before.id || insert.kind !== before.kind) return false;
    // Built before the script was loaded: refusing lets a stage with the processor take its place,
    // even for an unchanged insert.
    if (!this.#processor && this.#canProcess()) return false;
    if (insert === before) return true;
    const values = effectValues(insert);
    // Asked before anything is changed, so a refusal leaves this stage playing as it was.
    if (!this.#patch.fits(values)) return false;
    this.#insert = insert;
    this.#patch.glideTo(values);
    this.#post({ values });
    if (!sameContent(insert.profile, before.profile)) this.#post({ profile: insert.profile ?? null });
    return true;
  }

  command(action: DenoiseAction): void {
    this.#post({ action });
  }

  close(): void {
    this.#patch.close();
    if (!this.#processor) return;
    this.#post({ stop: true });
    // Reports still on their way must not reach the listener after closing.
    this.#processor.onprocessorerror = this.#processor.port.onmessage = null;
    this.#processor.port.close();
  }

  #canProcess(): boolean {
    const worklet = workletOf(this.#insert.kind);
    return worklet !== undefined && hasWorklet(this.#patch.context, worklet);
  }

  #post(command: StudioProcessorCommand): void {
    this.#processor?.port.postMessage(command);
  }

  #hear({ reduction, telemetry, profile }: StudioProcessorReport, { onProfile }: StageListener): void {
    this.reduction = reduction ?? this.reduction;
    this.telemetry = telemetry ?? this.telemetry;
    // Null means cleared and reaches the listener as undefined. A report without a valid profile
    // changes nothing.
    if (profile === null || isNoiseProfile(profile)) onProfile(this.#insert.id, profile ?? undefined);
  }
}
