import type { DesktopBridge, ProjectCommand } from '../../../shared/bridge.ts';
import { BrowserDisk } from './browser-disk.ts';
import type { OpenedProject, ProjectDisk, ProjectToSave, SavedProject } from './project-disk.ts';

/** Project files through the host, which knows the places that the command line and the file manager name. */
export class DesktopDisk implements ProjectDisk {
  private readonly bridge: DesktopBridge;
  private readonly pickers = new BrowserDisk();

  constructor(bridge: DesktopBridge) {
    this.bridge = bridge;
  }

  open(): Promise<OpenedProject | undefined> {
    return this.pickers.open();
  }

  async pending(): Promise<OpenedProject | undefined> {
    const file = await this.bridge.projectFiles({ op: 'pending' });
    if (!file) return;
    const { token, fileName, text } = file;
    return { place: { token, fileName }, text: new TextDecoder().decode(text) };
  }

  async save(project: ProjectToSave): Promise<SavedProject | undefined> {
    const { place, saveAs, text } = project;
    if (!place || saveAs || this.pickers.has(place)) return this.pickers.save(project);
    const bytes = new TextEncoder().encode(text);
    const saved = await this.bridge.projectFiles({ op: 'save', token: place.token, saveAs, text: bytes });
    return saved && { place: saved, said: `Project saved to ${place.fileName}` };
  }

  title(name: string): Promise<void> {
    return this.bridge.projectFiles({ op: 'title', name });
  }

  onCommand(listener: (command: ProjectCommand) => void): () => void {
    return this.bridge.onProjectCommand(listener);
  }
}
