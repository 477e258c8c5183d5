import { vi } from 'vitest';
import { areas } from '../../areas.ts';
import { type WorkspaceMidiCommand, workspaceMidiCommands } from '../../control/model/commands.ts';
import { changeControl } from '../../control/operations/change-control.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import type { MixerEngine } from '../../mixer/engine/mixer-engine.ts';
import { QUIETEST_DB } from '../../mixer/model/master.ts';
import { Booth } from '../../mixer/testing/booth.ts';
import type { Area } from '../../shell/area.ts';
import { STORE_NAME } from '../../shell/engine/storage.ts';
import type { Engines } from '../../shell/engines.ts';
import type { WorkspaceId } from '../../shell/model/workspace.ts';
import { openWorkspace } from '../../shell/operations/workspace.ts';
import type { Shell } from '../../shell/shell.ts';
import { openConsole } from '../draw-console.tsx';
import { beginToSing, filledStore, playAlone } from '../filled-console.ts';
import { type VirtualController, virtualMidi } from '../virtual-midi.ts';
import { GuestService } from './guest-service.ts';
import type { House } from './operator.ts';
import { pageActions } from './page-actions.ts';

/** As long as one look behind the faders takes in. */
const LOOK_SECONDS = 0.045;
/** Less than an ear hears of a steady tone. */
const STEADY_DB = 0.5;

/** The drawn console with its real mixer: somebody sings into each input of every device. */
export interface Page extends House {
  readonly shell: Shell;
  readonly engines: Engines;
  readonly mixer: MixerEngine;
  readonly pads: VirtualController;
  /** What the pads do, by their numbers. */
  readonly taught: readonly WorkspaceMidiCommand[];
  readonly errors: readonly string[];
  /** Where somebody writes, and which letters didn't stay there. */
  readonly writing: { field?: HTMLElement; readonly strays: string[] };
  /** What the last step was done to, where a hand did it: as it was called before. */
  underHand?: { readonly name: string; readonly words: string; readonly strip: string | undefined };
  /** By channel: dB behind its fader. */
  levels(): ReadonlyMap<string, number>;
  readonly service: GuestService;
  /** Opens that workspace. Done when it is there. */
  show(workspace: WorkspaceId): Promise<void>;
  /** Pulls the microphone's plug, or puts it in again. Done when the desk has noticed. */
  replug(device: string): Promise<void>;
}

/** Of each singer: a choir of them stays below what a limiter would press down. */
const PEAK = 0.1;

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** What outlasts a page. The store stays open for its cameras, whose names may be known. */
async function forgetAll(): Promise<void> {
  sessionStorage.clear();
  for (const { name = '' } of await indexedDB.databases()) {
    if (name === STORE_NAME) continue;
    await new Promise((done) => {
      Object.assign(indexedDB.deleteDatabase(name), { onsuccess: done, onerror: done, onblocked: done });
    });
  }
}

/** Listens behind the faders of strips, which come and go. */
function listenBehindFaders(mixer: MixerEngine): Page['levels'] {
  const ears = new WeakMap<object, AnalyserNode>();
  const samples = new Float32Array(2048);
  return () => {
    const levels = new Map<string, number>();
    for (const [id, strip] of mixer.graph?.strips ?? []) {
      const ear = ears.get(strip) ?? new AnalyserNode(strip.fader.context, { fftSize: samples.length });
      if (!ears.has(strip)) strip.fader.connect(ear);
      ears.set(strip, ear);
      ear.getFloatTimeDomainData(samples);
      const power = samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length;
      levels.set(id, Math.max(QUIETEST_DB, 10 * Math.log10(power)));
    }
    return levels;
  };
}

/** Hz. Everybody has a pitch of their own: one look at a mix tells how loud each is in it. Guests go by their order. */
export function pitchOf(singer: string, channel = 0): number {
  const device = ['desk', 'radio', 'choir'].indexOf(singer);
  return device < 0 ? 2700 + 120 * Number(singer) : 300 + 600 * device + 150 * channel;
}

/** A line to a guest who answers at once, and sings. */
function singingLine(booth: Booth) {
  let lines = 0;
  return class {
    readonly #guest = `${lines++}`;
    connectionState = 'new';
    ontrack: ((event: { track: MediaStreamTrack | undefined }) => void) | undefined;
    onconnectionstatechange: (() => void) | undefined;
    addTransceiver(): void {}
    addTrack(): void {}
    createOffer = async () => ({ type: 'offer', sdp: '' });
    async setLocalDescription(): Promise<void> {
      setTimeout(() => {
        this.ontrack?.({ track: booth.singer(this.#guest, 1).getAudioTracks()[0] });
        this.connectionState = 'connected';
        this.onconnectionstatechange?.();
      });
    }
    close(): void {}
  };
}

/** Notes which letters of somebody who writes run a command. */
const overhear = (area: Area, writing: Page['writing']): Area => ({
  ...area,
  keys(press, ...rest) {
    const action = area.keys?.(press, ...rest);
    if (action && writing.field) writing.strays.push(`“${press.key}” ran a command`);
    return action;
  },
});

export async function openPage(): Promise<Page> {
  await forgetAll();
  const errors: string[] = [];
  const endPlay = playAlone((problem) => errors.push(problem));
  const booth = new Booth(2, pitchOf, PEAK);
  const devices = vi.spyOn(navigator, 'mediaDevices', 'get').mockReturnValue(booth as unknown as MediaDevices);
  const midi = virtualMidi();
  const pads = midi.plug('Pads');
  const writing: Page['writing'] = { strays: [] };

  const service = new GuestService();
  vi.stubGlobal('RTCPeerConnection', singingLine(booth));
  const services = { storage: filledStore(), midi: midi.request, fetch: service.fetch };
  const { shell, engines, close } = openConsole(
    areas.map((area) => overhear(area, writing)),
    services,
  );
  const taught = workspaceMidiCommands(shell.state.mixer.channels.length);
  const midiBindings = taught.map(({ id, kind, label }, number) => ({
    ...{ id, command: id, label, input: 'Pads' },
    trigger: `${kind === 'fader' ? 0xb0 : 0x90}:${number}`,
  }));
  shell.run(changeControl, { midiBindings });
  const mixer = engines.get(mixerEngine);
  await mixer.startMixer('desk');
  beginToSing(shell);

  const levels = listenBehindFaders(mixer);
  const house: Page = {
    ...{ shell, engines, mixer, pads, taught, errors, writing, levels, service },
    actions: () => pageActions(house),
    async show(workspace) {
      shell.run(openWorkspace, workspace, workspace);
      const tab = areas.find((area) => area.workspace?.id === workspace)?.workspace?.tab;
      const isOpening = () => document.querySelector('main')?.textContent.includes(`Opening ${tab}`) ?? true;
      await pause(50);
      for (let wait = 0; wait < 200 && isOpening(); wait += 1) await pause(50);
    },
    async replug(device) {
      if (booth.plugged.has(device)) booth.pull(device);
      else booth.plug(device);
      // Who listens may be busy with the time before.
      await pause(0);
      booth.dispatchEvent(new Event('devicechange'));
      await pause(100);
    },
    /** Until nothing fades any more. By the clock of the sound: a busy computer falls behind with it. */
    async settle() {
      let before = levels();
      for (let [look, quiet] = [0, 0]; look < 20 && quiet < 2; look += 1) {
        const until = (mixer.graph?.context.currentTime ?? 0) + LOOK_SECONDS;
        for (let wait = 0; wait < 20 && (mixer.graph?.context.currentTime ?? until) < until; wait += 1) await pause(10);
        const now = levels();
        const isQuiet = [...now].every(([id, level]) => Math.abs(level - (before.get(id) ?? QUIETEST_DB)) < STEADY_DB);
        quiet = isQuiet ? quiet + 1 : 0;
        before = now;
      }
    },
    async close() {
      close();
      devices.mockRestore();
      vi.unstubAllGlobals();
      endPlay();
      await booth.context.close();
    },
  };
  await house.show('live');
  await house.settle?.();
  return house;
}
