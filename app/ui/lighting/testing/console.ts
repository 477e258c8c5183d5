import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { openTestProduction } from '../../testing/production.ts';
import { lightingConsole } from '../engine/lighting-console.ts';
import { lighting } from '../index.ts';
import { consoleStorageKey } from '../model/storage-keys.ts';
import { smallRig } from './rig.ts';

export const SHOW_KEY = consoleStorageKey('ruth@church.test');

export const storeWith = (show: object = smallRig()) => createMemoryStore({ [SHOW_KEY]: JSON.stringify(show) });

/** The console at work without its views, on a computer that has no companion. */
export function openLightingConsole(storage: KeyValueStore = storeWith()) {
  const production = openTestProduction([lighting], { storage, fetch: async () => Response.json({}) });
  const desk = production.engines.get(lightingConsole);
  return {
    ...production,
    storage,
    desk,
    /** The first four slots of universe 1, as the engine last reported them. */
    slots: () => desk.engine.snapshot.get()?.universes[1]?.slice(0, 4),
  };
}
