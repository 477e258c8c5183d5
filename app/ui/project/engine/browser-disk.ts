import { Refusal } from '../../../shared/refusal.ts';
import { downloadJson } from '../../shell/engine/download.ts';
import { LONGEST_PROJECT, PROJECT_EXTENSION } from '../model/project-file.ts';
import type { OpenedProject, ProjectDisk, ProjectToSave, SavedProject } from './project-disk.ts';

/** A file that the page may write to again, as the browser's save picker gives it. */
type WritableFile = {
  readonly name: string;
  createWritable(): Promise<{ write(text: string): Promise<void>; close(): Promise<void> }>;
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

const FROM_PICKER = 'browser';

/** Project files through the browser's own pickers, or as downloads where it has none for saving. */
export class BrowserDisk implements ProjectDisk {
  private readonly page: Window;
  private chosen: WritableFile | undefined;

  constructor(page: Window = window) {
    this.page = page;
  }

  open(): Promise<OpenedProject | undefined> {
    const chooser = this.page.document.createElement('input');
    chooser.type = 'file';
    chooser.accept = PROJECT_EXTENSION;
    return new Promise((resolve, reject) => {
      chooser.addEventListener('cancel', () => resolve(undefined));
      chooser.addEventListener('change', () => {
        const file = chooser.files?.[0];
        if (file) readProject(file).then(resolve, reject);
        else resolve(undefined);
      });
      chooser.click();
    });
  }

  async pending(): Promise<undefined> {}

  async save({ text, name, saveAs, place }: ProjectToSave): Promise<SavedProject | undefined> {
    const { showSaveFilePicker } = this.page;
    if (!showSaveFilePicker) return this.download(text, name);
    if (saveAs || !place || !this.chosen) {
      const picked = await this.pick(showSaveFilePicker, name);
      if (picked === 'cancelled') return;
      if (picked === 'refused') return this.download(text, name);
      this.chosen = picked;
    }
    await writeWhole(this.chosen, text);
    return { place: { token: FROM_PICKER, fileName: this.chosen.name }, said: 'Project saved' };
  }

  async title(): Promise<void> {}

  onCommand(): () => void {
    return () => {};
  }

  private async pick(picker: SavePicker, name: string): Promise<WritableFile | 'cancelled' | 'refused'> {
    const types = [{ description: 'Corvellan project', accept: { 'application/json': [PROJECT_EXTENSION] } }];
    try {
      return await picker.call(this.page, { suggestedName: name + PROJECT_EXTENSION, types });
    } catch (problem) {
      // Without a recent click, after a long capture for one, the browser shows no picker.
      return problem instanceof DOMException && problem.name === 'AbortError' ? 'cancelled' : 'refused';
    }
  }

  private download(text: string, name: string): SavedProject {
    downloadJson(text, name.replace(/[^\p{L}\p{N} _-]/gu, '_') + PROJECT_EXTENSION, this.page);
    return { said: 'Project saved' };
  }
}

/** The browser puts the new text in the file's place when it is complete. */
async function writeWhole(file: WritableFile, text: string): Promise<void> {
  try {
    const writable = await file.createWritable();
    await writable.write(text);
    await writable.close();
  } catch (problem) {
    console.error(problem);
    throw new Refusal('Project could not be saved; the previous file was preserved');
  }
}

async function readProject(file: File): Promise<OpenedProject> {
  if (file.size > LONGEST_PROJECT) throw new Refusal('Project exceeds 128 MB');
  return { text: await file.text() };
}
