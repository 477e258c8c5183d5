import type { VoiceSettings } from '../model/arrangement.ts';
import type { InstrumentPreset } from '../model/instrument-catalog.ts';
import { frequencyOf, toneToHz } from '../model/instruments.ts';

/** A note that sounds, or will. */
export type VoiceHandle = {
  /** At this time of the audio clock, or now. */
  stop(time?: number): void;
};

export const silentVoice: VoiceHandle = { stop: () => {} };

export type VoiceOrder = {
  readonly preset: InstrumentPreset;
  readonly voice: VoiceSettings;
  readonly pitch: number;
  /** 0 to 1. */
  readonly level: number;
  /** Times of the audio clock. */
  readonly start: number;
  readonly end: number;
  /** A drum or a plucked string. Without it, the preset's partials sound. */
  readonly sample?: AudioBuffer;
};

const BELL_RATIOS = [1, 2.76, 5.4, 8.93];
const PARTIAL_LEVEL = 0.18;

/** One note: its sources, a low-pass and an envelope. It takes itself apart when it has died away. */
export class SynthVoice implements VoiceHandle {
  readonly #context: BaseAudioContext;
  readonly #order: VoiceOrder;
  readonly #filter: BiquadFilterNode;
  readonly #output: GainNode;
  readonly #sources: AudioScheduledSourceNode[] = [];
  readonly #gone: () => void;
  /** Hz: nothing comes nearer to half the rate. */
  readonly #ceiling: number;
  #stopsAt = Number.POSITIVE_INFINITY;
  /** When it has died away. */
  #silentAt = 0;

  constructor(destination: AudioNode, order: VoiceOrder, gone: () => void) {
    const { context } = destination;
    const { preset, voice, level, start, end, sample } = order;
    this.#context = context;
    this.#order = order;
    this.#gone = gone;
    this.#ceiling = 0.45 * context.sampleRate;
    const cutOff = voice.tone === undefined ? preset.tone * (0.5 + 0.5 * level) : toneToHz(voice.tone);
    this.#filter = new BiquadFilterNode(context, {
      type: 'lowpass',
      Q: 0.55,
      frequency: Math.min(this.#ceiling, cutOff),
    });
    this.#output = new GainNode(context, { gain: 0 });
    const vowel =
      preset.id === 'choir-pad' && new BiquadFilterNode(context, { type: 'peaking', frequency: 900, Q: 3, gain: 7 });
    (vowel ? this.#filter.connect(vowel) : this.#filter).connect(this.#output).connect(destination);

    if (preset.engine === 'drums') this.#output.gain.setValueAtTime(0.75 * level, start);
    else this.#shapeEnvelope();
    if (sample) {
      const detune = preset.engine === 'guitar' ? (voice.detune ?? 0) : 0;
      this.#play(new AudioBufferSourceNode(context, { buffer: sample, detune })).connect(this.#filter);
    } else for (const [index, entry] of preset.harmonics.entries()) this.#addPartial(index, entry);
    this.#release(end);
    // They all end together.
    this.#sources[0]?.addEventListener('ended', () => this.#takeApart());
  }

  soundsAt(time: number): boolean {
    return this.#order.start <= time && time < this.#silentAt;
  }

  stop(time = this.#context.currentTime): void {
    if (time >= this.#stopsAt) return;
    this.#stopsAt = time;
    const { start, end } = this.#order;
    if (time <= start) {
      for (const source of this.#sources) source.stop(0);
      this.#takeApart();
    } else if (time < end) {
      this.#output.gain.cancelAndHoldAtTime(time);
      this.#release(time);
    }
  }

  #shapeEnvelope(): void {
    const { preset, voice, level, start, end } = this.#order;
    const { attack, decay, sustain } = { ...preset, ...voice };
    const peakAt = Math.min(end, start + attack);
    this.#output.gain.setValueAtTime(0, start).linearRampToValueAtTime(level, peakAt);
    // A short note ends on its way down: all of it at once would be a click.
    const share = end > peakAt ? Math.min(1, (end - peakAt) / decay) : 0;
    const settled = Math.max(0.0001, level * sustain ** share);
    if (share > 0) this.#output.gain.exponentialRampToValueAtTime(settled, peakAt + share * decay);
  }

  #addPartial(index: number, entry: number): void {
    const { preset, voice, pitch, start } = this.#order;
    const { engine, harmonics, wave: type = 'sine' } = preset;
    const { attack, decay, detune = engine === 'strings' ? 5 : 0 } = { ...preset, ...voice };
    const isEnsemble = ['pad', 'strings', 'brass'].includes(engine);
    const ratio = isEnsemble ? entry : ((engine === 'bell' ? BELL_RATIOS[index] : undefined) ?? index + 1);
    const frequency = Math.min(this.#ceiling, frequencyOf(pitch) * ratio);
    const gain = PARTIAL_LEVEL * (isEnsemble ? 1 / harmonics.length : entry);
    const partial = this.#play(
      new OscillatorNode(this.#context, { type, frequency, detune: index % 2 ? detune : -detune }),
    );
    const stage = new GainNode(this.#context, { gain });
    partial.connect(stage).connect(this.#filter);
    // What is struck loses its highs first.
    if (['keys', 'electric', 'bell', 'pluck'].includes(engine)) {
      stage.gain.setTargetAtTime(0.08 * gain, start + attack, Math.max(0.03, decay / (index + 1)));
    }
    if (engine === 'electric' && index === 0) this.#addTine(partial, decay);
  }

  /** The bell of an electric piano's attack. */
  #addTine(carrier: OscillatorNode, decay: number): void {
    const { preset, pitch, level, start } = this.#order;
    const frequency = frequencyOf(pitch);
    const depth = new GainNode(this.#context);
    depth.gain
      .setValueAtTime(frequency * level * (preset.id === 'bright-ep' ? 2 : 0.6), start)
      .exponentialRampToValueAtTime(0.01, start + Math.min(2, decay));
    const modulator = new OscillatorNode(this.#context, { frequency: Math.min(this.#ceiling, frequency * 2.01) });
    this.#play(modulator).connect(depth).connect(carrier.frequency);
  }

  #play<Source extends AudioScheduledSourceNode>(source: Source): Source {
    source.start(this.#order.start);
    this.#sources.push(source);
    return source;
  }

  #release(time: number): void {
    const { release } = { ...this.#order.preset, ...this.#order.voice };
    this.#output.gain.setTargetAtTime(0, time, Math.max(0.003, release / 4));
    // By then it is 52 dB down: it ends without a click.
    this.#silentAt = time + 1.5 * release + 0.02;
    for (const source of this.#sources) source.stop(this.#silentAt);
  }

  /** Nothing holds the stages before it then. */
  #takeApart(): void {
    this.#output.disconnect();
    this.#gone();
  }
}
