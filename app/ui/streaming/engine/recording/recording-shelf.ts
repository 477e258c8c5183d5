import { inTurn } from '../../../../shared/in-turn.ts';
import { remembered } from '../../../../shared/keep.ts';
import { download } from '../../../shell/engine/download.ts';
import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import type { Shell } from '../../../shell/shell.ts';
import { recordingSize } from '../../model/recording.ts';
import type { StreamingState } from '../../model/streaming-state.ts';
import { changeStreaming } from '../../operations/change-streaming.ts';
import { type FinishRecording, finishRecording } from './finish-recording.ts';
import {
  chooseRecordingFolder,
  type HostWays,
  knownRecordingFolder,
  type RecordingFolder,
} from './recording-folder.ts';
import { StoredRecording } from './stored-recording.ts';

type Last = {
  readonly stored: StoredRecording;
  readonly size: string;
  /** The finished file, or the recording as it is when it can't be finished. Its work is done once. */
  take(): Promise<Blob>;
};

const readyOf = ({ size }: Last): string => `Recording ready (${size})`;

const UNFINISHED = 'The encoder could not finish the recording: it is whole, but some players won’t show its length.';

/** Where a finished recording goes: into the chosen folder, or on offer as a download. */
export class RecordingShelf implements Engine {
  /** The folder is known, and what an earlier start left behind is on offer. */
  readonly opened: Promise<void>;
  readonly #shell: Shell;
  readonly #finish: FinishRecording;
  readonly #host: HostWays;
  #folder: RecordingFolder | undefined;
  #last: Last | undefined;
  /** A short recording may end while the long one before it is still on its way into the folder. */
  readonly #after = inTurn();

  constructor(shell: Shell, finish: FinishRecording, host: HostWays = { fetch }) {
    this.#shell = shell;
    this.#host = host;
    this.#finish = finish;
    this.opened = this.#open().catch(console.error);
  }

  async chooseRecordingFolder(): Promise<void> {
    try {
      const folder = await chooseRecordingFolder(this.#host);
      if (!folder) return this.#tell('Folder saving is not available in this browser. Recordings will use Download.');
      this.#folder = folder;
      this.#tell(`Recordings will save to ${folder.name}`, { recordingFolder: folder.name });
      await this.#after(async () => {
        const last = this.#last;
        if (last && !last.stored.isTakenOut) await this.#save(last, folder, true);
      });
    } catch (problem) {
      const isCancelled = !(problem instanceof Error) || problem.name === 'AbortError';
      this.#tell(isCancelled ? 'Folder selection was cancelled' : problem.message);
    }
  }

  /** `mayAsk`: somebody is there to answer the browser's question about the folder. */
  put(stored: StoredRecording, mayAsk: boolean): Promise<void> {
    return this.#after(() => this.#put(stored, mayAsk));
  }

  async #put(stored: StoredRecording, mayAsk: boolean): Promise<void> {
    const last = await this.#offer(stored);
    if (!last) return this.#tell('Nothing was recorded');
    this.#tell(readyOf(last));
    const folder = this.#folder ?? (await this.#findFolder());
    if (!folder) {
      // Nobody waits for it then, when they press Download.
      if (mayAsk) void last.take();
      return;
    }
    await this.#save(last, folder, mayAsk);
  }

  async #save(last: Last, folder: RecordingFolder, mayAsk: boolean): Promise<void> {
    const { stored, size } = last;
    if (!(await folder.isOpen(mayAsk).catch(() => false)))
      return this.#tell(`${readyOf(last)}. Choose Folder again to save automatically.`);
    try {
      this.#tell(`Saving the recording to ${folder.name} (${size})`);
      await folder.save(stored.fileName, await last.take());
      await stored.forget();
      this.#tell(`Recording saved to ${folder.name} (${size})`);
    } catch (problem) {
      console.error(problem);
      this.#tell(`${readyOf(last)}. Folder save failed.`);
    }
  }

  /** It stays on the shelf: nobody hears whether a download came to its end. */
  async download(): Promise<void> {
    const last = this.#last;
    if (!last) return;
    this.#tell(`Preparing ${last.stored.fileName} (${last.size})`);
    this.#tell(await this.#handOver(last));
    if (!last.stored.isTakenOut) await last.stored.markTakenOut();
  }

  close(): void {}

  async #open(): Promise<void> {
    await this.#findFolder();
    for (const stored of await StoredRecording.allOf(this.#shell.account.id)) {
      const last = await this.#offer(stored);
      if (last) this.#tell(readyOf(last));
    }
  }

  /** A disk may be plugged in after the start. */
  async #findFolder(): Promise<RecordingFolder | undefined> {
    this.#folder = await knownRecordingFolder(this.#host);
    if (this.#folder) this.#shell.run(changeStreaming, { recordingFolder: this.#folder.name });
    return this.#folder;
  }

  /** The one before it gives way, and goes to the downloads if it would be lost. Nothing for an empty recording. */
  async #offer(stored: StoredRecording): Promise<Last | undefined> {
    const file = await stored.file();
    if (file.size === 0) return void (await stored.forget());
    const before = this.#last;
    const last = { stored, size: recordingSize(file.size), take: remembered(() => this.#finished(file)) };
    this.#last = last;
    this.#shell.run(changeStreaming, { lastRecording: stored.fileName });
    if (before && !before.stored.isTakenOut) this.#shell.say(await this.#handOver(before));
    await before?.stored.forget();
    return last;
  }

  /** Tells where it goes. */
  async #handOver({ stored, take }: Last): Promise<string> {
    download(await take(), stored.fileName);
    return `${stored.fileName} goes to your Downloads folder`;
  }

  async #finished(recorded: Blob): Promise<Blob> {
    try {
      return await this.#finish(recorded);
    } catch (problem) {
      console.error(problem);
      this.#shell.say(UNFINISHED);
      return recorded;
    }
  }

  #tell(recordingStatus: string, more: Partial<StreamingState> = {}): void {
    this.#shell.run(changeStreaming, { recordingStatus, ...more });
  }
}

export const recordingShelf: EngineMaker<RecordingShelf> = (shell, services) =>
  new RecordingShelf(shell, finishRecording(services.fetch), services);
