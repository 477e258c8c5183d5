import { onTestFinished, vi } from 'vitest';
import { LightingEngine } from '../../../shared/lighting/lighting-engine.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { startAll } from '../../shell/engine/start-all.ts';
import { openTestProduction } from '../../testing/production.ts';
import { keepLightsGoing } from '../engine/keep-lights-going.ts';
import { lightingConsole } from '../engine/lighting-console.ts';
import { registerLightingSection } from '../engine/lighting-section.ts';
import { consoleStorageKey } from '../model/storage-keys.ts';
import { fullShow } from './every-edit.ts';

/** Of universe 1: those that have lights, with their levels. */
export type Frame = readonly (readonly [slot: number, level: number])[];

const litSlots = (bytes: Uint8Array = new Uint8Array()): Frame =>
  [...bytes].flatMap((level, at) => (level > 0 ? [[at + 1, level] as const] : []));

/**
 * The console with its engine, which runs in this process under a clock that only the test moves. Needs fake timers:
 * whatever is done at the same time gives the same frames.
 */
export function openStage() {
  vi.useFakeTimers();
  const frames: Frame[] = [];

  class EngineWorker {
    onmessage: ((event: { readonly data: unknown }) => void) | null = null;
    readonly #engine = new LightingEngine({
      now: () => performance.now(),
      report: (data) => this.onmessage?.({ data }),
      refused: (error) => this.onmessage?.({ data: { error } }),
      output: (universes) => frames.push(litSlots(universes.get(1))),
    });
    #next: ReturnType<typeof setTimeout> | undefined;

    constructor() {
      this.#run();
    }

    postMessage(command: unknown): void {
      this.#engine.post(structuredClone(command));
    }

    terminate(): void {
      clearTimeout(this.#next);
    }

    #run(): void {
      this.#next = setTimeout(() => this.#run(), this.#engine.engineTick());
    }
  }

  vi.stubGlobal('Worker', EngineWorker);
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  const storage = createMemoryStore({ [consoleStorageKey('ruth@church.test')]: JSON.stringify(fullShow()) });
  const { engines, close } = openTestProduction(
    [{ name: 'lighting', start: startAll(registerLightingSection, keepLightsGoing) }],
    {
      storage,
      fetch: async () => Response.json({}),
    },
  );
  const desk = engines.get(lightingConsole);
  return {
    desk,
    engines,
    storage,
    close,
    /** Gives the frames of that time. */
    pass(ms: number) {
      const from = frames.length;
      vi.advanceTimersByTime(ms);
      return frames.slice(from);
    },
  };
}
