import { writeSync } from 'node:fs';
import type { MessagePort } from 'node:worker_threads';
import type { Vst3Insert } from '../../app/shared/vst3-chains.ts';
import type { Vst3EditorGeometry, Vst3MidiEvent, Vst3Transport } from '../../app/shared/vst3-request.ts';
import type { StagePlan } from './audio/stage-plan.ts';

/** One line from the host, which has checked it. */
export type Request = { readonly id: number } & (
  | { readonly op: 'scan'; readonly path: string }
  | { readonly op: 'load'; readonly plugins: readonly Vst3Insert[]; readonly sampleRate: number }
  | ({ readonly op: 'process'; readonly pcm: number[]; readonly events: readonly Vst3MidiEvent[] } & Vst3Transport)
  | { readonly op: 'state' }
  | { readonly op: 'parameters' | 'editor'; readonly index: number }
  | { readonly op: 'parameter'; readonly index: number; readonly parameter: number; readonly value: number }
  | { readonly op: 'bypass'; readonly index: number; readonly value: boolean }
  | { readonly op: 'editor-dock'; readonly index: number; readonly hide: true }
  | ({ readonly op: 'editor-dock'; readonly index: number; readonly parent: string } & Vst3EditorGeometry)
);

/** A parameter of the plug-in at that place of the chain has moved. */
export type Move = { readonly op: 'move'; readonly index: number; readonly parameter: number; readonly value: number };

/** `moves`: by this port come those of its editors, past the main thread, which may be busy with one. */
export type ToAudioThread = {
  readonly op: 'chain';
  readonly plans: readonly StagePlan[];
  readonly moves: MessagePort;
};
export type ToMainThread = Move | Exclude<Request, { op: 'process' }>;

/** Where answers go. Both threads write there, and the lock keeps their lines apart. */
export type Outlet = { readonly descriptor: number; readonly lock: Int32Array };

export type AudioThreadData = { readonly outlet: Outlet; readonly port: MessagePort };

/** Writes the line with the result of the work, or with why it failed. */
export function answer({ descriptor, lock }: Outlet, id: number, work: () => unknown): void {
  let reply: object;
  try {
    reply = { id, result: work() };
  } catch (problem) {
    reply = { id, error: problem instanceof Error ? problem.message : String(problem) };
  }
  const line = Buffer.from(`${JSON.stringify(reply)}\n`);
  while (Atomics.compareExchange(lock, 0, 0, 1) !== 0) Atomics.wait(lock, 0, 1);
  try {
    for (let written = 0; written < line.length; ) written += writeSync(descriptor, line, written);
  } finally {
    Atomics.store(lock, 0, 0);
    Atomics.notify(lock, 0);
  }
}
