import { isText } from '../../../shared/check.ts';
import { Alarm } from '../../../shared/waiting.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import type { Shell } from '../../shell/shell.ts';
import { keyOf } from '../../shell/stored.ts';
import type { SongEngine } from './song-engine.ts';

/** A large song takes tens of milliseconds to write out, and a recording changes it with every note. */
const PACE_MS = 500;
const FAILED = 'Song works but automatic save failed; use Save song';

/** Brings the account's song back, and keeps it stored. One that can't be read is never written over. */
export function keepSongStored(shell: Shell, storage: KeyValueStore, engine: SongEngine): () => void {
  const key = keyOf({ key: 'corvellan-song-v1', scope: 'encoded account' }, shell.account);
  const stored = storage.get(key);
  try {
    if (stored !== undefined) engine.restore(isText(stored) ? JSON.parse(stored) : stored);
  } catch {
    engine.tell('Saved song could not be loaded; saved data preserved');
    shell.say(engine.message);
    return () => {};
  }

  let written = engine.song;
  const resting = new Alarm();
  const write = (): boolean => {
    if (engine.song === written) return false;
    written = engine.song;
    storage.set(key, JSON.stringify(written)).then(
      () => engine.message === FAILED && engine.tell(''),
      () => engine.tell(FAILED),
    );
    return true;
  };
  const pace = (): void => {
    if (write()) resting.set(PACE_MS, pace);
  };
  const stopFollowing = engine.subscribe(() => {
    if (engine.song !== written && !resting.isSet) resting.set(0, pace);
  });
  addEventListener('pagehide', write);
  return () => {
    stopFollowing();
    removeEventListener('pagehide', write);
    resting.stop();
    write();
  };
}
