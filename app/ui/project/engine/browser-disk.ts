/*
 * Opens and saves project files from a web page. Saving writes to a file picked earlier where it
 * can, asks for one otherwise, and falls back to a download when there is no picker or it refuses.
 * The picked file is remembered in this object, so the first save that uses the picker always
 * asks.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { download } from '../../shell/engine/download.ts';
import { PROJECT_EXTENSION } from '../model/project-file.ts';
import type { OpenedProject, ProjectDisk, ProjectToSave, SavedProject } from './project-disk.ts';

/** A file that the page may write to again, as the browser's save picker gives it. */
type WritableFile = {
  readonly name: string;
  createWritable(): Promise<{ write(file: Blob): Promise<void>; close(): Promise<void> }>;
};

type SavePicker = (options: {
  readonly suggestedName: string;
  readonly types: readonly { readonly description: string; readonly accept: Readonly<Record<string, string[]>> }[];
}) => Promise<WritableFile>;

declare global {
  interface Window {
    /** Chromium only. */
    readonly showSaveFilePicker?: SavePicker;
  }
}

/**
 * `save` looks only at whether there is a place, not at this token; the file itself is in
 * `chosen`.
 */
const FROM_PICKER = 'browser';

/** Project files through the browser's own pickers, or as downloads where it has none for saving. */
export class BrowserDisk implements ProjectDisk {
  private readonly page: Window;
  private chosen: WritableFile | undefined;

  constructor(page: Window = window) {
    this.page = page;
  }

  /**
   * Resolves with undefined when the operator cancels, so the caller doesn't wait forever.
   */
  open(): Promise<OpenedProject | undefined> {
    const chooser = this.page.document.createElement('input');
    chooser.type = 'file';
    chooser.accept = PROJECT_EXTENSION;
    return new Promise((resolve) => {
      chooser.addEventListener('cancel', () => resolve(undefined));
      chooser.addEventListener('change', () => {
        const file = chooser.files?.[0];
        resolve(file && { file });
      });
      chooser.click();
    });
  }

  async pending(): Promise<undefined> {}

  async save({ file, name, saveAs, place }: ProjectToSave): Promise<SavedProject | undefined> {
    const { showSaveFilePicker } = this.page;
    if (!showSaveFilePicker) return this.download(file, name);
    // A place alone isn't enough: after a reload the project may still have one, but `chosen` is
    // empty and the operator has to pick again.
    if (saveAs || !place || !this.chosen) {
      const picked = await this.pick(showSaveFilePicker, name);
      // Cancelling ends the save without a result and without a download; an earlier `chosen`
      // stays.
      if (picked === 'cancelled') return;
      if (picked === 'refused') return this.download(file, name);
      this.chosen = picked;
    }
    await writeWhole(this.chosen, file);
    return { place: { token: FROM_PICKER, fileName: this.chosen.name }, said: 'Project saved' };
  }

  async title(): Promise<void> {}

  onCommand(): () => void {
    return () => {};
  }

  /**
   * Tells a cancelled dialog from one that didn't appear, because only the latter should lead to a
   * download. It is called on `this.page`, since taking it out of the window lost its owner.
   */
  private async pick(picker: SavePicker, name: string): Promise<WritableFile | 'cancelled' | 'refused'> {
    const types = [{ description: 'Corvellan project', accept: { 'application/json': [PROJECT_EXTENSION] } }];
    try {
      return await picker.call(this.page, { suggestedName: name + PROJECT_EXTENSION, types });
    } catch (problem) {
      // Without a recent click, after a long capture for one, the browser shows no picker.
      return problem instanceof DOMException && problem.name === 'AbortError' ? 'cancelled' : 'refused';
    }
  }

  /**
   * Keeps letters and digits of any script, spaces, '_' and '-': 'Easter 9:30' becomes 'Easter
   * 9_30'. No place is returned, as the page can't write to a download again.
   */
  private download(file: Blob, name: string): SavedProject {
    download(file, name.replace(/[^\p{L}\p{N} _-]/gu, '_') + PROJECT_EXTENSION, this.page);
    return { said: 'Project saved' };
  }
}

/** The browser puts the new content in the file's place when it is complete. */
async function writeWhole(place: WritableFile, file: Blob): Promise<void> {
  try {
    const writable = await place.createWritable();
    await writable.write(file);
    await writable.close();
  } catch (problem) {
    // The refusal carries only a sentence for the operator, so the cause is logged here.
    console.error(problem);
    throw new Refusal('Project could not be saved; the previous file was preserved');
  }
}
