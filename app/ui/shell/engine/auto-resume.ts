import { isAnyRecord, isRecordOf, isText } from '../../../shared/check.ts';
import { steady } from '../../../shared/keep.ts';
import { asRecord } from '../../../shared/record.ts';
import { renewed } from '../../../shared/renewal.ts';
import { Alarm } from '../../../shared/waiting.ts';
import type { State } from '../../state.ts';
import type { Account } from '../model/account.ts';
import { reported } from '../model/activity.ts';
import type { ProjectData } from '../model/project-keys.ts';
import {
  currentProjectData,
  dataRenewal,
  type ProjectValue,
  unreadableNames,
  withProjectData,
} from '../project-data.ts';
import type { Shell } from '../shell.ts';
import { type Keeping, LATEST_MS, REST_MS, type StoredValue } from '../stored.ts';
import type { KeyValueStore } from './storage.ts';
import type { StoreWriter } from './store-writer.ts';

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

export const autoResumeKey = ({ email }: Pick<Account, 'email'>): string =>
  `corvellan-halvane-auto-resume:${email.toLowerCase()}`;

/**
 * The values that come back where the account left off. What has a `stored` row comes back from there: others may have
 * changed it since, and secrets stand in no second place.
 */
export const resumable = (values: readonly ProjectValue[], stored: readonly StoredValue[]): readonly ProjectValue[] =>
  values.filter(({ field }) => !stored.some((row) => row.field === field));

/** The state as this account left it, and whether the record of that had to be set aside. */
export function withResumed(
  state: State,
  values: readonly ProjectValue[],
  account: Account,
  storage: KeyValueStore,
  writer: StoreWriter,
): { readonly state: State; readonly damaged: boolean } {
  const key = autoResumeKey(account);
  const record = storage.get(key);
  if (record === undefined) return { state, damaged: false };
  if (!isAutoResumeRecord(record)) {
    writer.setAside(key, record);
    return { state, damaged: true };
  }
  const { name } = record;
  const data = asRecord(renewed(dataRenewal(values), record.data));
  const damaged = unreadableNames(state, values, data).length > 0;
  if (damaged) writer.setAside(key, record);
  const resumed = withProjectData(state, values, data);
  return {
    state: {
      ...resumed,
      project: { ...resumed.project, name },
      activity: reported(resumed.activity, `Resumed ${name}`),
    },
    damaged,
  };
}

const nameOf = ({ project, compositor }: State): string =>
  project.name.trim() || compositor.name.trim() || 'Last workspace';

/** Keeps the record at the newest state. `due`: it says something else already, or can't be read. */
export function keepResumable(
  shell: Shell,
  values: readonly ProjectValue[],
  writer: StoreWriter,
  due = false,
): Keeping {
  const resting = new Alarm();

  const write = (): void => {
    const record: AutoResumeRecord = {
      id: 'auto-resume',
      kind: 'progress',
      name: nameOf(shell.state),
      accountEmail: shell.account.email,
      savedAt: new Date().toISOString(),
      data: currentProjectData(shell.state, values),
    };
    void writer.write(autoResumeKey(shell.account), record);
  };
  const save = (): void => {
    if (!resting.isSet) return;
    resting.stop();
    write();
  };
  const rest = (): void => resting.set(REST_MS, write, LATEST_MS);

  if (due) rest();
  const stop = shell.watch(
    steady((state: State) => ({
      name: nameOf(state),
      // A composition that plays is no change: its playhead counts only where it rests.
      data: { ...currentProjectData(state, values), ...(state.compositor.playing && { compositionTime: 0 }) },
    })),
    rest,
  );
  return {
    save,
    end() {
      stop();
      save();
    },
  };
}
