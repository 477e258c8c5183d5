import type { UpdateState } from '../shared/app-update.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { AppUpdates } from './app-updates.ts';

/** What an update needs of the running program. */
export type RunningProgram = {
  readonly isSelfCheck: boolean;
  /** The script that opens it. */
  readonly entry: string;
  hasOutputs(): boolean;
  /** Whether the page has nothing running, and has saved its work. */
  prepareForUpdate(): Promise<boolean>;
  /** Done when the last one is in its file. One that is begun meanwhile goes on. */
  finishRecording(): Promise<void>;
  /** Ends everything, without a question. */
  quit(): void;
};

/** Answers the page's requests about updates. */
export function updateRequests(updates: AppUpdates, program: RunningProgram) {
  let preparing = false;

  function refuseWithOutputs(): void {
    if (program.hasOutputs()) throw new Refusal('Close your Program output windows before updating.');
  }

  async function prepare(): Promise<void> {
    if (!(await program.prepareForUpdate())) {
      throw new Refusal('Save your work and stop streaming, recording, playback and lighting before updating.');
    }
    // Saving may have waited for a file's name, and a phone or a controller can open an output meanwhile.
    refuseWithOutputs();
  }

  async function install(): Promise<void> {
    refuseWithOutputs();
    await updates.verifiedInstaller();
    await prepare();
    await program.finishRecording();
    // That takes minutes after a long service, and somebody may have begun anew.
    await prepare();
    // The installer waits for the keeper, which ends last. Until it runs nothing is closed, so a failure costs nothing.
    await updates.launchInstaller(process.execPath, program.entry, process.ppid);
    program.quit();
  }

  return async (request: unknown): Promise<UpdateState> => {
    const { op } = asRecord(request);
    if (op === 'status') return updates.status();
    // A check that falls due while the project is being saved would take the installer's readiness away.
    if (op === 'check') return program.isSelfCheck || preparing ? updates.status() : updates.check();
    if (op === 'download') return updates.download();
    if (op !== 'install') throw new Refusal('Invalid update action');
    if (preparing) throw new Refusal('An update is already being prepared');
    preparing = true;
    try {
      await install();
      return updates.status();
    } finally {
      preparing = false;
    }
  };
}
