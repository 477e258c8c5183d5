/*
 * Plays a mixer feed on an output of this computer and keeps it going as devices and feeds come
 * and go. `enabled` is the stored wish to listen, `phase` what happens now. #start takes a turn,
 * gets the stream and routes it through an audio element or, in direct mode, through the feed's
 * own context. #pause silences both routes but leaves the wish, so #follow, which hears mixer and
 * device changes, can start again. Starting and pausing each take a new turn, and an older start
 * that still waits then gives up.
 */
import { Endings } from '../../../shared/endings.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { Turns } from '../../shell/engine/turns.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import { accountStorageKey } from '../../shell/stored.ts';
import {
  type AudioOutputSection,
  type AudioOutputSettings,
  isOutputLost,
  type MonitorFeedName,
  type MonitorPath,
  readAudioOutputSettings,
} from '../model/audio-output.ts';
import { type DeviceNews, plain, warning } from '../model/device-news.ts';
import { isUsualOutput } from '../model/devices.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { updateAudioMaster } from '../operations/channels.ts';
import { listensOn, noteOpened } from '../operations/recall.ts';
import { type AudioDevices, audioDevices } from './audio-devices.ts';
import { audioServiceNeeded } from './auto-reconnect.ts';
import { mixerEngine } from './mixer.ts';
import type { MixerEngine } from './mixer-engine.ts';
import { MonitorFeeds } from './monitor-feeds.ts';
import { DirectMonitorRouter, SinkRouter } from './monitor-routers.ts';
import { playTestTone } from './test-tone.ts';

/** For somebody who asks to listen with the monitor's fader closed. */
const FIRST_LEVEL = 0.25;
const ON = plain('Monitoring on the selected output.');
const OUTPUT_GONE = warning('Selected output is unavailable. Waiting for the saved output to reconnect.');
/** For five seconds Chromium keeps the way to an output that was pulled, which leads to the room's speakers by then. */
const STALE_MS = 7000;
/**
 * One shared object, because playMonitorTestTone compares by identity to see whether its own
 * message still stands.
 */
const TESTING = plain('Playing a short test tone on the selected output.');

export type MonitorState = AudioOutputSettings & {
  readonly phase: 'off' | 'connecting' | 'on';
  readonly status: DeviceNews;
  readonly testing: boolean;
};

type OutputChooser = { selectAudioOutput?(current: { deviceId: string }): Promise<MediaDeviceInfo> };

/** What the operator hears on this computer. What the system takes away, it brings back; what the operator stops, not. */
export class OutputMonitor implements Engine {
  readonly state: Signal<MonitorState>;
  readonly feeds: MonitorFeeds;
  readonly #shell: Shell;
  readonly #devices: AudioDevices;
  readonly #storage: KeyValueStore;
  readonly #key: string;
  readonly #sink = new SinkRouter();
  readonly #testSink = new SinkRouter();
  readonly #direct = new DirectMonitorRouter(() => this.#pause(OUTPUT_GONE));
  readonly #endings: Endings;
  #playing: MediaStream | undefined;
  /** Until then, an output that was pulled isn't opened again. */
  #staleUntil = 0;
  readonly #requests = new Turns();

  constructor(shell: Shell, mixer: MixerEngine, devices: AudioDevices, storage: KeyValueStore) {
    this.#shell = shell;
    this.#devices = devices;
    this.#storage = storage;
    this.#key = accountStorageKey('corvellan-audio-output', shell.account.email);
    this.feeds = new MonitorFeeds(shell, mixer);
    // The phase begins 'off' even when the stored settings say enabled: the feed may not run yet,
    // and #follow starts it once there is sound.
    this.state = new Signal<MonitorState>({
      ...readAudioOutputSettings(storage.get(this.#key)),
      phase: 'off',
      status: plain('Monitoring is off. Choose an output, then start monitoring.'),
      testing: false,
    });
    // Mirrors the wish, not the phase, into the mixer's state: a pause for a missing output leaves
    // `listening` true.
    const tell = () => shell.run(changeMixer, { listening: this.#now.enabled });
    tell();
    this.#endings = new Endings([
      this.state.subscribe(tell),
      mixer.revision.subscribe(() => this.#follow()),
      devices.outputs.subscribe(() => this.#follow()),
      devices.returns.subscribe(() => this.#now.phase === 'on' && void this.#resume(ON)),
      shell.watch(
        ({ mixer }) => mixer.master.monitorVolume,
        (level) => {
          this.#sink.level(level);
          this.#direct.level(level);
        },
      ),
    ]);
  }

  /** The operator's choice: it starts what it must, and is heard. */
  async selectMonitorOutput(deviceId: string): Promise<void> {
    this.#testSink.stop();
    this.#prefer({ deviceId });
    this.#shell.run(noteOpened, 'monitor', false);
    // A closed fader is opened to 0.25 before the start, so that the choice can be heard. While
    // monitoring is on, a level of 0 stays.
    if (this.#level === 0 && this.#now.phase !== 'on') {
      this.#shell.run(updateAudioMaster, { monitorVolume: FIRST_LEVEL });
    }
    // Here a failure ends the wish as well, unlike #couldNotStart: `enabled` becomes false, and
    // #follow won't try by itself.
    await this.#start(ON, (problem) =>
      this.stopOutputMonitoring(warning(sentenceOf(problem, 'Output switch failed.'))),
    );
  }

  stopOutputMonitoring(status = plain('Monitoring stopped.')): void {
    // The wish goes first: phase 'off' with `enabled` still true is what #follow starts again
    // from.
    this.#prefer({ enabled: false });
    this.#shell.run(noteOpened, 'monitor', false);
    this.#pause(status);
  }

  changeMonitorFeed(feed: MonitorFeedName): Promise<void> {
    return this.#change({ feed });
  }

  changeMonitorPath(mode: MonitorPath): Promise<void> {
    const { feed } = this.#now;
    // 'dry' has no stream of its own, as streamOf would give the monitor stream. So
    // 'compatibility' turns it into 'channels', and other feeds stay.
    return this.#change({ mode, feed: feed === 'dry' && mode === 'compatibility' ? 'channels' : feed });
  }

  async refreshMonitorOutputs(): Promise<void> {
    await this.#devices.list().catch(() => {
      this.#warn('Output discovery failed. Check audio-device permission, then refresh outputs.');
    });
  }

  async chooseMonitorOutput(): Promise<void> {
    const chooser: object & OutputChooser = this.#devices.platform ?? {};
    // Asked before anything is awaited, because browsers open this picker only in answer to a
    // user's gesture. `choosing` stays undefined where there is no picker; a dismissed one leaves
    // `chosen` undefined.
    const choosing = chooser.selectAudioOutput?.({ deviceId: this.#now.deviceId });
    const chosen = await choosing?.catch(() => undefined);
    await this.refreshMonitorOutputs();
    if (chosen) return this.selectMonitorOutput(chosen.deviceId);
    this.#warn(
      choosing
        ? 'No output was selected. Your current output preference is unchanged.'
        : 'Select a listed output. If it is missing, allow audio input access with Detect, then refresh outputs.',
    );
  }

  async playMonitorTestTone(): Promise<void> {
    this.state.change({ testing: true });
    try {
      const onSound = () => this.state.change({ status: TESTING });
      // The tone would be silent at level 0, so 0 becomes 0.25, while 0.6 stays 0.6.
      await playTestTone(this.#testSink, this.#now.deviceId, this.#level || FIRST_LEVEL, onSound);
      const { status, phase } = this.#now;
      if (status === TESTING)
        this.state.change({ status: plain(`Output test finished. Monitoring is ${phase === 'on' ? 'on' : 'off'}.`) });
    } catch (problem) {
      this.#warn(sentenceOf(problem, 'Output test failed.'));
    }
    this.state.change({ testing: false });
  }

  captureAudioOutputSection(): AudioOutputSection {
    const { deviceId, feed, mode, phase } = this.#now;
    // One that is away as the project is saved is wanted again when it is opened.
    const enabled = phase === 'on' || isOutputLost(this.#now, this.#devices.outputs.get());
    return { selected: deviceId, feed, mode, enabled };
  }

  /** Whoever listens goes on doing so, or waits for it. */
  async restoreAudioOutputSection(section: AudioOutputSection): Promise<readonly string[]> {
    const { selected: deviceId, feed, enabled, mode = 'compatibility' } = section;
    const isOn = this.#now.phase !== 'off';
    // Nothing changes when the section wants sound and monitoring is already on or connecting, or
    // when it wants none and listensOn holds.
    if (enabled ? isOn : listensOn(this.#shell.state)) return [];
    const warnings: string[] = [];
    const { deviceId: own, feed: heard, mode: path, enabled: wanted } = this.#now;
    this.#prefer({ deviceId, feed, enabled, mode });
    if (!enabled) this.#pause(plain('Global snapshot / monitoring off'));
    else {
      // If nobody wanted to listen before, a failure leaves the section's output in the settings,
      // still enabled, so #follow can start it when that output appears. The callback runs before
      // #start resolves, so `warnings` is complete when returned.
      await this.#start(plain('Global snapshot / monitoring restored'), () => {
        // Another computer's output doesn't have this one forget its own.
        if (wanted) this.#prefer({ deviceId: own, feed: heard, mode: path });
        this.#pause(warning('Saved output is unavailable'));
        warnings.push('Audio monitoring: saved output unavailable');
      });
      this.#shell.run(noteOpened, 'monitor', !wanted && this.#now.phase === 'on');
    }
    return warnings;
  }

  close(): void {
    // Subscriptions end first, so the pause below isn't passed on to the mixer's state. `enabled`
    // is untouched and stays stored for the next session.
    this.#endings.end();
    this.#pause(plain(''));
    this.#testSink.stop();
  }

  get #now(): MonitorState {
    return this.state.get();
  }

  get #level(): number {
    return this.#shell.state.mixer.master.monitorVolume;
  }

  async #change(settings: Partial<AudioOutputSettings>): Promise<void> {
    this.#prefer(settings);
    if (this.#now.enabled || this.#now.phase !== 'off') await this.#start(ON, this.#couldNotStart);
  }

  /**
   * Leaves `enabled` alone, so a later change in mixer or devices can start it again through
   * #follow.
   */
  readonly #couldNotStart = (problem: unknown): void =>
    this.#pause(warning(sentenceOf(problem, 'Monitoring could not start.')));

  /** Unasked: it starts no feed, which the operator may just have stopped. */
  #resume(status: DeviceNews): Promise<void> {
    return this.#start(status, this.#couldNotStart, async (feed) => this.feeds.running(feed));
  }

  async #start(
    status: DeviceNews,
    onFailure: (problem: unknown) => void,
    streamOf = (feed: MonitorFeedName) => this.feeds.prepare(feed),
  ): Promise<void> {
    const isNewest = this.#requests.take();
    const { feed, mode, deviceId } = this.#now;
    this.state.change({ phase: 'connecting', status: plain('Preparing the audio monitor…') });
    try {
      const stream = await streamOf(feed);
      if (!isNewest()) return;
      // The chosen router clears its own old route. The other must be silenced here, or both would
      // sound after a change of mode.
      (mode === 'direct' ? this.#sink : this.#direct).stop();
      // The result can go unused: whatever overtakes a route, #start or #pause, has taken a newer
      // turn as well, so isNewest tells the same.
      await (mode === 'direct'
        ? this.#direct.route(this.feeds.prepareDirectMonitorFeeds(feed), deviceId, this.#level)
        : this.#sink.route(stream, deviceId, this.#level));
      if (!isNewest()) return;
      this.#playing = stream;
      this.state.change({ phase: 'on', status });
      this.#prefer({ enabled: true });
      // Fader, feed or sources may have changed while the output opened.
      this.#sink.level(this.#level);
      // In direct mode the line above does nothing, and update sets the level in here. If the feed
      // no longer matches, this starts over with a new turn.
      this.#followFeed();
    } catch (problem) {
      if (isNewest()) onFailure(problem);
    }
  }

  #follow(): void {
    const { phase, enabled, feed, deviceId } = this.#now;
    const isThere = isUsualOutput(deviceId) || this.#devices.outputs.get().some((one) => one.deviceId === deviceId);
    if (!isThere) {
      this.#testSink.stop();
      if (phase === 'on') {
        this.#pause(OUTPUT_GONE);
        // If it is lost at 10,000 ms, an output that reappears at 12,000 is left alone; from
        // 17,000 on, the next news can resume it.
        this.#staleUntil = performance.now() + STALE_MS;
      }
    } else if (phase === 'on') this.#followFeed();
    else if (performance.now() < this.#staleUntil) return;
    else if (phase === 'off' && enabled && this.#hasSound(feed) && audioServiceNeeded(this.#shell.state)) {
      void this.#resume(ON);
    }
  }

  #hasSound(feed: MonitorFeedName): boolean {
    // Must come first: prepareDirectMonitorFeeds throws when the feed doesn't run, and a stream
    // shows that it does.
    if (!this.feeds.streamOf(feed)) return false;
    return this.#now.mode !== 'direct' || this.feeds.prepareDirectMonitorFeeds(feed).sources.length > 0;
  }

  #followFeed(): void {
    const { feed, mode, deviceId } = this.#now;
    const stream = this.feeds.streamOf(feed);
    if (!stream) {
      this.#pause(warning('Waiting for the saved audio feed to reconnect.'));
      return;
    }
    // Direct mode asks whether the route still has the same output and the same nodes in the same
    // order, and moves the levels if so. Otherwise the stream must be the very one that was
    // started. If the sources have become empty, the restart is refused and monitoring pauses.
    const holds =
      mode === 'direct'
        ? this.#direct.update(this.feeds.prepareDirectMonitorFeeds(feed), deviceId, this.#level)
        : stream === this.#playing;
    if (!holds) void this.#resume(plain('Monitoring the selected audio feed.'));
  }

  /** Silent, and still wanted if it was. */
  #pause(status: DeviceNews): void {
    // Makes a start that still waits give up; it would otherwise turn the phase to 'on' after the
    // pause.
    this.#requests.take();
    this.#sink.stop();
    this.#direct.stop();
    this.state.change({ phase: 'off', status });
  }

  #prefer(change: Partial<AudioOutputSettings>): void {
    this.state.change(change);
    const { deviceId, feed, enabled, mode } = this.#now;
    // `phase`, `status` and `testing` are left out, as they hold for this session. The state has
    // changed already, so a failed save leaves the choice in force until the session ends.
    this.#storage.set(this.#key, { deviceId, feed, enabled, mode }).catch(() => {
      this.#warn('Output selected for this session; preferences could not be saved.');
    });
  }

  #warn(sentence: string): void {
    this.state.change({ status: warning(sentence) });
  }
}

export const outputMonitor: EngineMaker<OutputMonitor> = (shell, { storage }, engines) =>
  new OutputMonitor(shell, engines.get(mixerEngine), engines.get(audioDevices), storage);
