import type { EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { outputFeedLabel, receiverLabel } from '../model/feed.ts';
import { channelLink, programWindowLink, receiverLink } from '../model/links.ts';
import type { OutputChannel, OutputFeed } from '../model/output-channel.ts';
import { displayWithId, programDisplay } from '../model/program-display.ts';
import { detectDisplays, setDisplays } from '../operations/displays.ts';
import { refreshDisplays, reportOutput } from '../operations/windows.ts';
import { OutputPages } from './output-pages.ts';
import type { Standing } from './output-talk.ts';
import { createPopupRegistry, type PopupRegistry } from './popup-registry.ts';
import { type Screens, screensOf } from './screens.ts';

const WINDOW =
  'width=1280,height=720,left=80,top=80,menubar=no,toolbar=no,location=no,status=no,scrollbars=no,resizable=yes';
const RECEIVER = 'width=1280,height=720,left=80,top=80,popup=yes';

/** A window manager may put a new window back once or twice: it is placed again after these times. */
const PLACE_AGAIN_MS = [350, 650];

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Opens the output windows of this computer and puts them on their displays. */
export class OutputWindows {
  private readonly shell: Shell;
  private readonly page: Window;
  private readonly screens: Screens | undefined;
  private readonly pages = new OutputPages();
  readonly popups: PopupRegistry = createPopupRegistry(this.pages);
  private readonly stopWatching: (() => void) | undefined;

  constructor(shell: Shell, page: Window = window) {
    this.shell = shell;
    this.page = page;
    this.screens = screensOf(page);
    this.stopWatching = this.screens?.watch((screens) => shell.run(setDisplays, screens));
  }

  async detectDisplays(): Promise<void> {
    if (!this.screens) {
      return this.shell.say('Browser display detection is not available; opening Program as a movable window');
    }
    try {
      this.shell.run(detectDisplays, await this.screens.detect());
    } catch {
      this.shell.say('Display permission was not granted; Program will open as a movable window');
    }
  }

  async openProgramWindow(): Promise<void> {
    const link = programWindowLink(this.page.location.href, Date.now());
    const { address, created } = await this.popups.open(
      'program',
      link,
      (url) => this.page.open(url, '_blank', WINDOW) ?? this.page.open(url, 'corvellan-program-output'),
    );
    if (!address) return this.shell.say('Program output was blocked; use Open Program Link or allow popups');
    if (!created) return this.shell.say('Program sent to the existing output');

    this.shell.say('Program output opened; moving to selected display');
    await Promise.all([this.pages.opened(address), this.refresh()]);
    const display = programDisplay(this.shell.state.outputs);
    if (!display) return this.shell.say('Program opened as a movable output window');
    const place: Standing = { bounds: display.area, fullscreen: true };
    const arrived = await this.pages.ask(address, place);
    this.shell.say(arrived ? `Program sent to ${display.label}` : 'Program opened as a movable output window');
    for (const wait of PLACE_AGAIN_MS) {
      await pause(wait);
      await this.pages.ask(address, place);
    }
  }

  async openOutputChannelWindow(channel: OutputChannel): Promise<void> {
    const { label, feed, id } = channel;
    const link = channelLink(this.page.location.href, channel, this.shell.state.outputs, Date.now());
    const { address, created } = await this.popups.open(`channel:${id}`, link, (url) =>
      this.page.open(url, `corvellan-${id}`, WINDOW),
    );
    if (!address) {
      this.shell.run(reportOutput, `${label} was blocked; allow popups and try again`, `${label} output was blocked`);
      return;
    }
    if (!created) {
      this.shell.run(reportOutput, `${label} receiving ${outputFeedLabel(feed)}`);
      return;
    }
    this.shell.run(reportOutput, `${label} opened as ${outputFeedLabel(feed)}`, `${label} opened`);
    await Promise.all([this.pages.opened(address), this.refresh()]);
    const display = displayWithId(this.shell.state.outputs.displays, channel.displayId);
    if (display) await this.pages.ask(address, { bounds: display.area, fullscreen: false });
  }

  async openReceiverWindow(feed: OutputFeed): Promise<void> {
    const link = receiverLink(this.page.location.href, feed, this.shell.state.outputs);
    await this.popups.open(`receiver:${feed}`, link, (url) =>
      this.page.open(url, `corvellan-${feed}-receiver`, RECEIVER),
    );
    const opened = `${receiverLabel(feed)} receiver opened`;
    this.shell.run(reportOutput, opened, opened);
  }

  async openAllOutputs(): Promise<void> {
    const { channels } = this.shell.state.outputs;
    for (const channel of channels) await this.openOutputChannelWindow(channel);
    this.shell.say(`${channels.length} program outputs opened`);
  }

  close(): void {
    this.stopWatching?.();
    this.pages.close();
  }

  /** Screens may have been plugged in since they were last looked at. */
  private async refresh(): Promise<void> {
    const detected = await this.screens?.detect().catch(() => undefined);
    if (detected) this.shell.run(refreshDisplays, detected);
  }
}

export const outputWindows: EngineMaker<OutputWindows> = (shell: Shell, _: Services) => new OutputWindows(shell);
