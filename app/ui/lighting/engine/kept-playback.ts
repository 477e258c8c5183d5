import { readAs } from '../../../shared/check.ts';
import type { LightingPlaybackState } from '../../../shared/lighting/protocol.ts';
import { fittedPlayback, isPlayback, validateLightingSnapshot } from '../../../shared/lighting/snapshot.ts';
import { isNumberInRange } from '../../../shared/lighting/values.ts';
import { asRecord } from '../../../shared/record.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import type { StoreWriter } from '../../shell/engine/store-writer.ts';
import type { DeskState } from '../model/desk-state.ts';
import { playedKey } from '../model/storage-keys.ts';
import type { LastPlayed } from './opening-commands.ts';

/** It goes on by itself, so an old note is as good as a new one, until another cue comes. */
const NOTE_MS = 5000;
/** As long as a companion remembers what it played. Whoever comes later begins with a dark stage. */
const RETURN_MS = 60_000;

/** What is on stage, on this computer's disk: page and companion may be lost in one moment. */
export class KeptPlayback {
  readonly #storage: KeyValueStore;
  readonly #writer: StoreWriter;
  readonly #key: string;
  #noted: { readonly playback: LightingPlaybackState; readonly at: number } | undefined;

  constructor(storage: KeyValueStore, writer: StoreWriter, account: string) {
    this.#storage = storage;
    this.#writer = writer;
    this.#key = playedKey(account);
  }

  /** Nothing when it is too old, or can't be read. */
  read({ show, workspace }: DeskState): LastPlayed | undefined {
    const { playback: stored, at } = asRecord(this.#storage.get(this.#key));
    const playback = readAs(isPlayback, stored);
    const now = Date.now();
    if (!playback || !isNumberInRange(at, now - RETURN_MS, now)) return undefined;
    try {
      // The show may have been edited since.
      const checked = validateLightingSnapshot({ show, workspace, playback: fittedPlayback(show, playback) });
      return checked.playback && { playback: checked.playback, heard: { at, from: 'companion' } };
    } catch {
      return undefined;
    }
  }

  note(last: LastPlayed | undefined): void {
    if (last?.heard?.from !== 'companion') return;
    const [before, now] = [this.#noted, { playback: last.playback, at: last.heard.at }];
    const isSame = before?.playback.activeScene === now.playback.activeScene;
    if (before && isSame && now.at - before.at < NOTE_MS) return;
    this.#noted = now;
    void this.#writer.write(this.#key, now);
  }
}
