import { clamp } from '../../../shared/clamp.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { starterSoundPath } from '../../../shared/starter-pack.ts';
import type { VoiceSettings } from '../model/arrangement.ts';
import type { InstrumentPreset } from '../model/instrument-catalog.ts';
import { drumPadMap, findInstrument, frequencyOf } from '../model/instruments.ts';
import { pluckString } from '../model/pluck-string.ts';
import { SynthVoice, silentVoice, type VoiceHandle } from './synth-voice.ts';

const MOST_VOICES = 64;
const MOST_STRINGS = 32;
const SHORTEST_SECONDS = 0.015;

/** The built-in instruments, for all tracks of one audio context. */
export class StudioSynth {
  readonly #context: BaseAudioContext;
  /** By the pitch of their pad. */
  readonly #drums = new Map<number, AudioBuffer>();
  /** By preset and pitch, the oldest first; so are the voices. */
  readonly #strings = new Map<string, AudioBuffer>();
  readonly #voices = new Set<SynthVoice>();
  /** Those that end as soon as a newer one begins. */
  readonly #givingWay = new Set<VoiceHandle>();

  constructor(context: BaseAudioContext) {
    this.#context = context;
  }

  async prepare(load: typeof fetch): Promise<void> {
    const loading = drumPadMap.map(async ({ pitch, sample }) => {
      const response = await load(starterSoundPath(sample)).catch(() => undefined);
      refuseUnless(response?.ok === true, 'Starter drum sample unavailable');
      this.#drums.set(pitch, await this.#context.decodeAudioData(await response.arrayBuffer()));
    });
    await Promise.all(loading);
  }

  note(
    presetId: string,
    pitch: number,
    velocity: number,
    when: number,
    duration: number,
    destination: AudioNode,
    voice: VoiceSettings = {},
  ): VoiceHandle {
    const preset = findInstrument(presetId);
    const drum = preset.engine === 'drums' ? this.#drums.get(pitch) : undefined;
    if (preset.engine === 'drums' && !drum) return silentVoice;
    const sample = preset.engine === 'guitar' ? this.#string(preset, pitch) : drum;

    const start = Math.max(this.#context.currentTime, when);
    // Out of sight, a song has seconds of notes that are still to begin.
    const sounding = [...this.#voices].filter((one) => one.soundsAt(start));
    const [oldest] = sounding;
    if (oldest && sounding.length >= MOST_VOICES) {
      this.#voices.delete(oldest);
      this.#givingWay.add(oldest);
      oldest.stop(start);
    }
    const end = start + (drum?.duration ?? Math.max(SHORTEST_SECONDS, duration));
    const order = { preset, voice, pitch, level: clamp(velocity, 0, 1), start, end, sample };
    const made: SynthVoice = new SynthVoice(destination, order, () => {
      this.#voices.delete(made);
      this.#givingWay.delete(made);
    });
    this.#voices.add(made);
    // A pad is let go within milliseconds, and its drum rings on. Only a panic cuts it off.
    return drum && when <= this.#context.currentTime ? { stop: () => {} } : made;
  }

  panic(): void {
    for (const voice of [...this.#givingWay, ...this.#voices]) voice.stop();
    this.#givingWay.clear();
    this.#voices.clear();
  }

  #string({ id, damping = 0.3, decay }: InstrumentPreset, pitch: number): AudioBuffer {
    const key = `${id} ${pitch}`;
    const known = this.#strings.get(key);
    if (known) return known;
    const { sampleRate } = this.#context;
    const samples = pluckString(sampleRate, frequencyOf(pitch), damping, decay, pitch + 17);
    const buffer = new AudioBuffer({ length: samples.length, sampleRate });
    buffer.copyToChannel(samples, 0);
    const [oldest = ''] = this.#strings.keys();
    if (this.#strings.size >= MOST_STRINGS) this.#strings.delete(oldest);
    this.#strings.set(key, buffer);
    return buffer;
  }
}
