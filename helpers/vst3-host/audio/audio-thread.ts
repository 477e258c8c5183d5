import { readSync } from 'node:fs';
import { type MessagePort, receiveMessageOnPort } from 'node:worker_threads';
import type { Vst3MidiEvent, Vst3Transport } from '../../../app/shared/vst3-request.ts';
import { libc } from '../libc.ts';
import {
  type AudioThreadData,
  answer,
  type Move,
  type Request,
  type ToAudioThread,
  type ToMainThread,
} from '../protocol.ts';
import { Stage } from './stage.ts';

/** Without a block for so long, no sound runs. */
const IDLE_MS = 100;
/** A processor hears of a parameter only with a block, and ignores an empty one. */
const FEW_FRAMES = 32;
const LINE_FEED = 10;
const READABLE = 1;

const standing: Vst3Transport = { tempo: 120, beat: 0, playing: false };

/** Reads the host's lines until the pipe ends. It plays the blocks itself, and so never waits for an editor. */
export function runAudioThread({ outlet, port }: AudioThreadData): void {
  const toMain = (message: ToMainThread) => port.postMessage(message);
  let stages: readonly Stage[] = [];
  let moves: MessagePort | undefined;
  let playedAt = Number.NEGATIVE_INFINITY;
  /** Requests for the state wait until the processors know of all that was turned. */
  const waiting: ToMainThread[] = [];

  function hearOthers(): void {
    for (const chain of messagesOn<ToAudioThread>(port)) {
      stages = chain.plans.map((plan) => new Stage(plan));
      moves = chain.moves;
      // What the plug-ins told while they were loaded is older than their settings.
      messagesOn(moves);
    }
    for (const { index, parameter, value } of moves ? messagesOn<Move>(moves) : [])
      stages[index]?.changes.add(parameter, 0, value);
  }

  function play(pcm: Float32Array, events: readonly Vst3MidiEvent[], transport: Vst3Transport): Float32Array {
    for (const [index, stage] of stages.entries()) {
      stage.process(pcm, index === 0 ? events : [], transport);
      for (const [parameter, value] of stage.readings.take()) toMain({ op: 'move', index, parameter, value });
    }
    return pcm;
  }

  function serve(request: Request): void {
    if (request.op === 'process') {
      answer(outlet, request.id, () => Array.from(play(Float32Array.from(request.pcm), request.events, request)));
      playedAt = performance.now();
      return;
    }
    const stage = 'index' in request ? stages[request.index] : undefined;
    if (stage && request.op === 'parameter') stage.changes.add(request.parameter, 0, request.value);
    if (stage && request.op === 'bypass') stage.bypass = request.value;
    if (request.op === 'state') waiting.push(request);
    else toMain(request);
  }

  const isBehind = () => stages.some(({ changes }) => !changes.isEmpty);
  for (const lines of linesOfInput()) {
    hearOthers();
    for (const line of lines) serve(JSON.parse(line));
    if (isBehind() && performance.now() - playedAt > IDLE_MS) play(new Float32Array(FEW_FRAMES * 2), [], standing);
    if (!isBehind()) waiting.splice(0).forEach(toMain);
  }
}

/** Those that have come. */
function messagesOn<Message>(port: MessagePort): readonly Message[] {
  const messages: Message[] = [];
  for (let received = receiveMessageOnPort(port); received; received = receiveMessageOnPort(port))
    messages.push(received.message);
  return messages;
}

/** The lines that have come, as soon as there are any; none, when a while has passed. */
function* linesOfInput(): Generator<readonly string[]> {
  const room = Buffer.alloc(256 * 1024);
  let begun: Buffer[] = [];
  while (true) {
    const lines: string[] = [];
    if (libc.poll(Int32Array.of(0, READABLE), 1, IDLE_MS) > 0) {
      let rest = room.subarray(0, readSync(0, room));
      if (rest.length === 0) return;
      for (let end = rest.indexOf(LINE_FEED); end >= 0; end = rest.indexOf(LINE_FEED)) {
        lines.push(Buffer.concat([...begun, rest.subarray(0, end)]).toString());
        begun = [];
        rest = rest.subarray(end + 1);
      }
      if (rest.length > 0) begun.push(Buffer.from(rest));
    }
    yield lines;
  }
}
