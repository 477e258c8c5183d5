import { onTestFinished, vi } from 'vitest';
import { LightingEngine } from '../../../shared/lighting/lighting-engine.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { Area } from '../../shell/area.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { startAll } from '../../shell/engine/start-all.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { openViewless } from '../../testing/production.ts';
import { keepLightsGoing } from '../engine/keep-lights-going.ts';
import { lightingConsole } from '../engine/lighting-console.ts';
import { registerLightingSection } from '../engine/lighting-section.ts';
import { consoleStorageKey } from '../model/storage-keys.ts';
import { fullShow } from './every-edit.ts';

/** Of universe 1: those that have lights, with their levels. */
export type Frame = readonly (readonly [slot: number, level: number])[];

const litSlots = (bytes: Uint8Array = new Uint8Array()): Frame =>
  [...bytes].flatMap((level, at) => (level > 0 ? [[at + 1, level] as const] : []));

/** The engine that runs in this process, under a clock that only the test moves. */
export type StageEngine = {
  /** What plays now: the console hears of it a little later. */
  now(): LightingEngineSnapshot | undefined;
  /** Why it refused what the console sent. */
  readonly refusals: string[];
  readonly frames: Frame[];
  /** The least time between two ticks. A whole hour needn't be played forty times a second. */
  pace: number;
  /** The least time between two reports. The companion's come every 400 ms. */
  reportMs: number;
};

/** Takes the place of the page and of its workers, until the returned function is called. Needs fake timers. */
export function withStageEngine(): StageEngine & { readonly end: () => void } {
  const engines: LightingEngine[] = [];
  const stage: StageEngine = { now: () => engines.at(-1)?.snapshot(), refusals: [], frames: [], pace: 0, reportMs: 0 };

  class EngineWorker {
    onmessage: ((event: { readonly data: unknown }) => void) | null = null;
    readonly #engine = new LightingEngine({
      now: () => performance.now(),
      report: (data) => {
        if (performance.now() < this.#reportedAt + stage.reportMs) return;
        this.#reportedAt = performance.now();
        this.onmessage?.({ data });
      },
      refused: (error) => {
        stage.refusals.push(error);
        this.onmessage?.({ data: { error } });
      },
      output: (universes) => stage.frames.push(litSlots(universes.get(1))),
    });
    #next: ReturnType<typeof setTimeout> | undefined;
    #reportedAt = Number.NEGATIVE_INFINITY;

    constructor() {
      engines.push(this.#engine);
      this.#run();
    }

    postMessage(command: unknown): void {
      this.#engine.post(structuredClone(command));
    }

    terminate(): void {
      engines.splice(engines.indexOf(this.#engine), 1);
      clearTimeout(this.#next);
    }

    #run(): void {
      this.#next = setTimeout(() => this.#run(), Math.max(stage.pace, this.#engine.engineTick()));
    }
  }

  vi.stubGlobal('Worker', EngineWorker);
  vi.stubGlobal('window', Object.assign(new EventTarget(), { requestAnimationFrame: () => 0 }));
  vi.stubGlobal('document', new EventTarget());
  return Object.assign(stage, { end: () => void vi.unstubAllGlobals() });
}

const OWNER = 'ruth@church.test';

export const storeOfShow = (show = fullShow()) =>
  createMemoryStore({ [consoleStorageKey(OWNER)]: JSON.stringify(show) });

/** The lights without their views, on a computer that has no companion. */
export function openLights(storage: KeyValueStore, parts: readonly NonNullable<Area['start']>[] = []) {
  const production = openViewless(
    [{ name: 'lighting', start: startAll(registerLightingSection, keepLightsGoing, ...parts) }],
    { storage, fetch: async () => Response.json({}) },
  );
  return { ...production, desk: production.engines.get(lightingConsole) };
}

/** The console with its engine: whatever is done at the same time gives the same frames. */
export function openStage() {
  vi.useFakeTimers();
  const { frames, end } = withStageEngine();
  onTestFinished(() => {
    end();
    vi.useRealTimers();
  });
  const storage = storeOfShow();
  const { shell, desk, engines, close } = openLights(storage);
  onTestFinished(close);
  return {
    shell,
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
