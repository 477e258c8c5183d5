import {
  EFFECT_BLOCK,
  midiEventTypes,
  type Vst3MidiEvent,
  type Vst3Transport,
} from '../../../app/shared/vst3-request.ts';
import { EventList, Processor } from '../abi/interfaces.ts';
import { type Address, allocate, bytesAt, NO, OK, ours, type Theirs, theirs } from '../abi/objects.ts';
import { BusBuffers, contextFlags, NoteOff, NoteOn, ProcessContext, ProcessData } from '../abi/records.ts';
import { Changes } from './parameter-changes.ts';
import { BEND, controllerKey, type StagePlan } from './stage-plan.ts';

/** 60 dB above full scale: no sound is so loud. */
const ABSURD = 1000;

type Buses = { readonly address: Address; readonly channels: readonly (readonly Float32Array[])[] };

function newBuses(widths: readonly number[]): Buses {
  const buffers = widths.map((width) => Array.from({ length: width }, () => allocate(EFFECT_BLOCK * 4)));
  const buses = buffers.map((channels) => {
    const list = allocate(channels.length * 8);
    bytesAt(list, channels.length * 8).set(new Uint8Array(BigUint64Array.from(channels).buffer));
    return { channels: channels.length, silence: 0, buffers: list };
  });
  const samplesAt = (address: Address) => new Float32Array(bytesAt(address, EFFECT_BLOCK * 4).buffer);
  return { address: BusBuffers.keep(...buses), channels: buffers.map((bus) => bus.map(samplesAt)) };
}

/** One plug-in on the audio thread. Whatever its buses, it takes stereo and gives stereo. */
export class Stage {
  /** For the next block. */
  readonly changes = new Changes();
  /** What the plug-in has moved by itself, such as its meters. */
  readonly readings = new Changes();
  bypass: boolean;
  readonly #plan: StagePlan;
  readonly #processor: Theirs<typeof Processor>;
  readonly #inputs: Buses;
  readonly #outputs: Buses;
  readonly #context = allocate(256);
  readonly #data = allocate(256);
  /** The input of the last frames: bypassed, it is as late as ever. */
  readonly #line: Float32Array;
  #linePlace = 0;
  #wasBypassed: boolean;
  #frame = 0;
  #notes: readonly Vst3MidiEvent[] = [];

  readonly #events = ours(EventList, {
    getEventCount: () => this.#notes.length,
    getEvent: (index, place) => {
      const note = this.#notes[index];
      if (!note) return NO;
      const { offset, channel, number: pitch, value: velocity } = note;
      const event = { bus: 0, offset, beat: 0, flags: 0, gap: 0, channel, pitch, velocity, tuning: 0, noteId: -1 };
      if (note.type === midiEventTypes.noteOn) NoteOn.write(place, { ...event, type: 0, length: 0 });
      else NoteOff.write(place, { ...event, type: 1 });
      return OK;
    },
    addEvent: () => NO,
  });

  constructor(plan: StagePlan) {
    this.#plan = plan;
    this.#processor = theirs(Processor, plan.processor);
    this.#inputs = newBuses(plan.inputs);
    this.#outputs = newBuses(plan.outputs);
    this.#line = new Float32Array(plan.latency * 2);
    this.bypass = plan.bypass;
    this.#wasBypassed = plan.bypass;
  }

  /** In place. A bypassed plug-in plays on unheard, so that it comes back without an old tail. */
  process(pcm: Float32Array, events: readonly Vst3MidiEvent[], transport: Vst3Transport): void {
    const frames = pcm.length / 2;
    this.#feed(pcm, frames);
    this.#schedule(events);
    this.#run(frames, transport);
    const [left, right = left] = this.#outputs.channels[0] ?? [];
    const [from, to] = [this.#wasBypassed ? 0 : 1, this.bypass ? 0 : 1];
    this.#wasBypassed = this.bypass;
    for (let place = 0; place < pcm.length; place++) {
      const frame = place >> 1;
      const share = from + ((to - from) * frame) / frames;
      const dry = this.#delayed(pcm[place] ?? 0);
      const mixed = dry * (1 - share) + ((place & 1 ? right : left)?.[frame] ?? 0) * share;
      // A filter that has lost itself gives nothing else any more. The strip must not fall silent for it, nor the whole mix:
      // its compressor takes seconds to forget such a level.
      pcm[place] = Math.abs(mixed) < ABSURD ? mixed : dry;
    }
  }

  /** A mono plug-in hears the middle, and a side chain silence. */
  #feed(pcm: Float32Array, frames: number): void {
    for (const bus of [...this.#inputs.channels, ...this.#outputs.channels]) for (const channel of bus) channel.fill(0);
    const [left, right] = this.#inputs.channels[0] ?? [];
    for (let frame = 0; left && frame < frames; frame++) {
      const one = pcm[frame * 2] ?? 0;
      const other = pcm[frame * 2 + 1] ?? 0;
      left[frame] = right ? one : (one + other) / 2;
      if (right) right[frame] = other;
    }
  }

  #schedule(events: readonly Vst3MidiEvent[]): void {
    const inTime = events.toSorted((one, other) => one.offset - other.offset);
    this.#notes = inTime.filter(({ type }) => type <= midiEventTypes.noteOn);
    for (const { type, channel, number, offset, value } of inTime) {
      if (type <= midiEventTypes.noteOn) continue;
      const id = this.#plan.controllers.get(controllerKey(channel, type === midiEventTypes.bend ? BEND : number));
      if (id !== undefined) this.changes.add(id, offset, value);
    }
  }

  #run(frames: number, { tempo, beat, playing }: Vst3Transport): void {
    const { sampleRate, inputs, outputs } = this.#plan;
    const { hasBeat, hasTempo, hasFrame } = contextFlags;
    ProcessContext.write(this.#context, {
      flags: hasBeat | hasTempo | hasFrame | (playing ? contextFlags.playing : 0),
      ...{ sampleRate, tempo, beat, frame: this.#frame, songFrame: Math.round((beat / tempo) * 60 * sampleRate) },
      ...{ systemTime: 0, barBeat: 0, loopStart: 0, loopEnd: 0, rest: '' },
    });
    ProcessData.write(this.#data, {
      ...{ mode: 0, sampleSize: 0, frames, context: this.#context },
      ...{ inputCount: inputs.length, inputs: this.#inputs.address, inputChanges: this.changes.address },
      ...{ outputCount: outputs.length, outputs: this.#outputs.address, outputChanges: this.readings.address },
      ...{ inputEvents: this.#events, outputEvents: null },
    });
    this.#processor.process(this.#data);
    this.changes.take();
    this.#frame += frames;
  }

  #delayed(sample: number): number {
    if (this.#line.length === 0) return sample;
    const earlier = this.#line[this.#linePlace] ?? 0;
    this.#line[this.#linePlace] = sample;
    this.#linePlace = (this.#linePlace + 1) % this.#line.length;
    return earlier;
  }
}
