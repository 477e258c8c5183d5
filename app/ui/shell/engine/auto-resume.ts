import { isAnyRecord, isRecordOf, isText } from '../../../shared/check.ts';
import { steady } from '../../../shared/keep.ts';
import type { State } from '../../state.ts';
import type { Account } from '../model/account.ts';
import { reported } from '../model/activity.ts';
import { currentProjectData, type ProjectData, type ProjectValue, withProjectData } from '../project-data.ts';
import type { Shell } from '../shell.ts';
import type { KeyValueStore } from '../storage.ts';

/** Where an account left off. */
type AutoResumeRecord = {
  readonly id: string;
  readonly kind: string;
  readonly name: string;
  readonly accountEmail: string;
  /** ISO 8601. */
  readonly savedAt: string;
  readonly data: ProjectData;
};

const isAutoResumeRecord = isRecordOf<AutoResumeRecord>({
  id: isText,
  kind: isText,
  name: isText,
  accountEmail: isText,
  savedAt: isText,
  data: isAnyRecord,
});

/** A dragged control writes once, when it rests. */
const REST_MS = 350;

const NAME = 'Last workspace';

export const autoResumeKey = ({ email }: Account): string => `corvellan-halvane-auto-resume:${email.toLowerCase()}`;

/** The state as this account left it. */
export function withResumed(
  state: State,
  values: readonly ProjectValue[],
  account: Account,
  storage: KeyValueStore,
): State {
  const record = storage.get(autoResumeKey(account));
  if (!isAutoResumeRecord(record)) return state;
  const resumed = withProjectData(state, values, record.data);
  return { ...resumed, activity: reported(resumed.activity, `Resumed ${record.name}`) };
}

type Resumable = {
  /** Writes at once what still rests. */
  save(): void;
  /** Saves, and keeps nothing from then on. */
  end(): void;
};

/** Keeps the record at the newest state. */
export function keepResumable(shell: Shell, values: readonly ProjectValue[], storage: KeyValueStore): Resumable {
  let resting: ReturnType<typeof setTimeout> | undefined;

  const write = (): void => {
    resting = undefined;
    const record: AutoResumeRecord = {
      id: 'auto-resume',
      kind: 'progress',
      name: NAME,
      accountEmail: shell.account.email,
      savedAt: new Date().toISOString(),
      data: currentProjectData(shell.state, values),
    };
    // The values stored one by one tell the operator about a full disk.
    storage.set(autoResumeKey(shell.account), record).catch(() => {});
  };

  const stop = shell.watch(
    steady((state: State) => currentProjectData(state, values)),
    () => {
      clearTimeout(resting);
      resting = setTimeout(write, REST_MS);
    },
  );
  const save = (): void => {
    if (resting === undefined) return;
    clearTimeout(resting);
    write();
  };
  return {
    save,
    end() {
      stop();
      save();
    },
  };
}
