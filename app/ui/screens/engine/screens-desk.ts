import { screensOf } from '../../outputs/engine/screens.ts';
import { channelLink } from '../../outputs/model/links.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { type TrackedUndo, workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import type { EngineMaker, Engines } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { Status } from '../../shell/status.ts';
import { defaultOutputs } from '../model/screen-feed.ts';
import type { VenueLayoutCollection, VenueScreen } from '../model/venue.ts';
import { withCollection } from '../operations/edit-layouts.ts';
import { Displays } from './displays.ts';
import { LayoutFiles } from './layout-files.ts';
import { PlanRehearsal } from './plan-rehearsal.ts';
import { ScreenWindows } from './screen-windows.ts';
import { VenueEditor } from './venue-editor.ts';
import { venueStorageKey } from './venue-store.ts';

/** All that the Screens workspace works with. It reads the production and never changes it. */
export class ScreensDesk {
  readonly message = new Status();
  readonly venues: VenueEditor;
  readonly history: TrackedUndo<VenueLayoutCollection>;
  readonly files: LayoutFiles;
  readonly displays: Displays;
  readonly rehearsal: PlanRehearsal;
  readonly #shell: Shell;
  readonly #windows: ScreenWindows;

  constructor(shell: Shell, { storage, bridge }: Services, engines: Engines) {
    const { message } = this;
    const setting = () => ({ outputs: defaultOutputs(shell.state.outputs.channels), newId: randomUuid });
    const venues = new VenueEditor(storage, venueStorageKey(shell.account.email), setting, message);
    const windows = new ScreenWindows(window, bridge);
    this.#shell = shell;
    this.#windows = windows;
    this.venues = venues;
    this.files = new LayoutFiles(venues, windows, message);
    this.displays = new Displays(screensOf(window), windows, message);
    this.rehearsal = new PlanRehearsal(windows, message);
    this.history = engines.get(workspaceUndo).trackWorkspaceUndo({
      workspace: 'screens',
      read: () => venues.layouts.get().collection,
      subscribe: venues.layouts.subscribe,
      restore: (collection) => venues.edit((layouts) => withCollection(layouts, collection)),
      locked: () => venues.guides.get() !== null,
    });
    void windows.feeds().then(({ length }) => {
      if (length === 0) return;
      message.fail('Some screen windows could not be closed. Close them manually before opening another feed.');
    });
  }

  openAssignedFeed(screen: VenueScreen): Promise<void> {
    const { outputs } = this.#shell.state;
    const channel = outputs.channels.find(({ id }) => id === screen.outputId);
    return this.displays.openFeed(screen, channel && channelLink(window.location.href, channel, outputs, Date.now()));
  }

  close(): void {
    this.history.end();
    this.files.cancel();
    this.displays.forget();
    this.#windows.close();
  }
}

export const screensDesk: EngineMaker<ScreensDesk> = (shell, services, engines) =>
  new ScreensDesk(shell, services, engines);
