import { inTurn } from '../../app/shared/in-turn.ts';
import type { CompanionStatus } from '../../app/shared/lighting/companion-status.ts';
import type { Universes } from '../../app/shared/lighting/dmx.ts';
import { lightsWithNamedChoices } from '../../app/shared/lighting/fixtures.ts';
import { LightingEngine } from '../../app/shared/lighting/lighting-engine.ts';
import { readLightingShow } from '../../app/shared/lighting/parse-show.ts';
import { type LightingShow, SLOTS } from '../../app/shared/lighting/show.ts';
import { sameShowIgnoringLabels } from '../../app/shared/lighting/show-labels.ts';
import { asRecord, type Loose } from '../../app/shared/record.ts';
import { Refusal, refuseUnless } from '../../app/shared/refusal.ts';
import { ArtNetInput } from './network/artnet-input.ts';
import { NetworkOutput } from './network/network-output.ts';
import { RouteBook } from './network/routes.ts';
import { ownAddresses, ownCards } from './network/sockets.ts';
import { OscInput } from './osc/osc-input.ts';
import { PassingError } from './passing-error.ts';
import { SmartLights, type SmartLightsOptions } from './smart/smart-lights.ts';
import { ChannelTest } from './usb/channel-test.ts';
import type { SerialPorts } from './usb/serial-ports.ts';
import { UsbOutput } from './usb/usb-output.ts';

export type CompanionOptions = SmartLightsOptions & {
  /** Where it keeps its routes. */
  readonly folder: string;
  readonly oscPort: number;
  /** Nothing when the library didn't load. */
  readonly serial: SerialPorts | undefined;
  /** Nothing is sent, and no device opened. */
  readonly simulation: boolean;
  /** No show is sent: the USB interface is there for testing single channels. */
  readonly bench?: boolean;
};

const FRESH_MS = 500;
/** How often it looks for what is missing. */
const MEND_MS = 1000;
/**
 * So long the stage stays lit without a console: in a service, its next page is on its way, and a busy computer may
 * take half a minute for it. Whoever comes later begins with a dark stage.
 */
const RETURN_MS = 60_000;

/** The engine with its outputs and inputs. Nothing leaves it unless it is armed, and output always ends dark. */
export class Companion {
  readonly osc: OscInput;
  readonly artNet: ArtNetInput;
  readonly usb: UsbOutput;
  readonly routes: RouteBook;
  readonly smart: SmartLights;
  readonly #network: NetworkOutput;
  readonly #simulation: boolean;
  readonly #bench: boolean;
  readonly #passing = new PassingError();
  /** Of the network. */
  readonly #failing = new PassingError();
  readonly #mending: NodeJS.Timeout;
  /** From a console's first command until it leaves. */
  #engine: LightingEngine | undefined;
  /** What was on stage when its console went. It plays on unseen, for the page that comes back. */
  #left: LightingEngine | undefined;
  #forgetting: NodeJS.Timeout | undefined;
  /** While output goes on that no console has armed. */
  #darkening: NodeJS.Timeout | undefined;
  /** Its console has armed output, and not turned it off since. */
  #isOnStage = false;
  /** Of the one that runs: the engine, or what was left. */
  #nextTick: NodeJS.Timeout | undefined;
  #frameAt = Number.NEGATIVE_INFINITY;
  #armed = false;
  #test: ChannelTest | undefined;
  /** A console's requests overlap. Those that open or close something wait for each other. */
  readonly #inTurn = inTurn();

  constructor({ folder, oscPort, serial, simulation, bench = false, hueHardware, cloud }: CompanionOptions) {
    this.#bench = bench;
    this.#simulation = simulation;
    this.routes = new RouteBook(folder);
    this.smart = new SmartLights({ simulation, hueHardware, cloud });
    this.artNet = new ArtNetInput(simulation);
    this.osc = new OscInput(oscPort, { show: () => this.#engine?.show, post: (command) => this.post(command) });
    this.usb = new UsbOutput(serial, !simulation);
    this.#network = new NetworkOutput({
      holdsPort: (port) => this.artNet.holdsPort(port),
      failed: (text) => this.#failing.note(text),
    });
    this.#mending = setInterval(() => void this.#mend(), MEND_MS).unref();
  }

  /** A command that the engine refuses is no failure of the request: the status tells of it. */
  post(command: unknown): void {
    const rest = this.#left ? this.#takeUp(this.#left, command) : command;
    if (rest !== undefined) (this.#engine ?? this.#startEngine()).post(rest);
  }

  status(): CompanionStatus {
    const interfaces = ownAddresses();
    const faults = this.#faultsFrom(interfaces);
    return {
      version: 1,
      armed: this.#isArmed,
      interfaces,
      routes: this.routes.list,
      sent: this.#network.sent,
      error: (this.#hasWayFrom(interfaces) ? undefined : faults[0]) ?? this.#passing.text,
      refused: this.#passing.text,
      refusals: this.#passing.count,
      missing: [...faults, this.#failing.text].filter((text) => text !== undefined),
      snapshot: this.#engine?.snapshot(),
      usb: this.usb.status(this.#armed || this.#test !== undefined),
      usbChannelTest: { allowed: this.#bench, active: this.#test !== undefined, ...this.#test?.status() },
      ...this.osc.status(),
      ...this.artNet.status(),
      ...this.smart.status(),
      globalSnapshotSupport: true,
      editSupport: true,
      pressSupport: true,
      manualChannelSupport: true,
      manualAddressLimit: SLOTS,
    };
  }

  arm(): Promise<void> {
    return this.#inTurn(async () => {
      refuseUnless(!this.#bench, 'Show output is locked while the companion is in channel bench mode');
      if (this.#isArmed) return;
      const interfaces = ownAddresses();
      const [fault] = this.#faultsFrom(interfaces);
      if (fault && !this.#hasWayFrom(interfaces)) throw new Refusal(fault);
      refuseUnless(!this.#simulation, 'This companion runs as a simulation and sends nothing');
      refuseUnless(this.#hasWayFrom(interfaces), 'Add a route or patch a USB interface first');
      const show = this.#engine?.show;
      refuseUnless(
        show !== undefined && performance.now() - this.#frameAt < FRESH_MS,
        'Waiting for fresh engine frames',
        'frames-awaited',
      );
      refuseUnless(!this.#engine?.isShowChanging, 'Another lighting change is pending', 'change-pending');
      refuseUnless(lightsWithNamedChoices(show).length === 0, 'Named static-choice profiles are simulation-only');
      if (!this.#armed) await this.#network.open(this.routes.list, interfaces, this.routes.sourceId);
      this.#stopDarkening();
      this.#armed = this.#isOnStage = true;
    });
  }

  /**
   * Nodes and widgets hold the last frame that they got, so merely stopping would leave the lights on.
   * `stayLit`: a console that means to arm leaves alone what another has left lit for it.
   */
  disarm(stayLit = false): Promise<void> {
    if (stayLit && this.#darkening) return Promise.resolve();
    const frame = (this.#engine ?? this.#left)?.darkFrame() ?? [];
    const dark: Universes = new Map([...frame].map(([key, bytes]) => [key, bytes.slice()]));
    this.#stopDarkening();
    this.#isOnStage = false;
    return this.#inTurn(async () => {
      await this.#endTest();
      if (!this.#armed) return;
      this.#armed = false;
      await Promise.all([this.#network.end(dark), this.usb.end(dark)]);
    });
  }

  /** Where the universes go is changed only while nothing is sent. */
  async rewire(change: () => Promise<void>): Promise<void> {
    if (this.#darkening) await this.disarm();
    return this.#inTurn(() => {
      refuseUnless(!this.#armed, 'Choose Output Off before changing routes or USB patches.');
      refuseUnless(!this.#test, 'Stop the channel test before changing routes or USB patches.');
      return change();
    });
  }

  startTest(wish: Loose): Promise<{ session: string; message: string }> {
    return this.#inTurn(async () => {
      const { adapter, universe } = this.usb.status(false);
      refuseUnless(this.#bench, 'This companion was not started with --usb-channel-test');
      refuseUnless(!this.#test, 'A channel test is running already');
      refuseUnless(this.routes.list.length === 0, 'Remove the network routes before a channel test');
      refuseUnless(!this.osc.status().oscApply, 'Turn OSC lighting commands off before a channel test');
      refuseUnless(adapter?.state === 'ready' && universe !== undefined, 'Patch a USB interface first');
      this.#test = new ChannelTest(wish, this.usb, universe, () => void this.stopTest());
      return { session: this.#test.session, message: 'Baseline on the wire / send a byte within 10 seconds' };
    });
  }

  holdTestByte({ session, value }: Loose): Promise<{ message: string }> {
    return this.#inTurn(async () => {
      refuseUnless(this.#test !== undefined && this.#test.session === session, 'That channel test has ended');
      this.#test.hold(value);
      return { message: `Byte ${value} sent / held for at most 10 seconds` };
    });
  }

  /** Never touches a show: the Fixture Builder asks for it with every key that is typed. */
  stopTest(): Promise<void> {
    return this.#inTurn(() => this.#endTest());
  }

  /**
   * The console has left. Routes and USB patches stay for the next one, and for a while what was on stage.
   * `stayLit`: it didn't end the output, and its next page may.
   */
  async release(stayLit = false): Promise<void> {
    const wasOnStage = this.#isOnStage;
    const staysLit = stayLit && wasOnStage;
    if (staysLit && !this.#darkening) this.#darkenLater();
    const ended = Promise.all([!staysLit && this.disarm(), this.osc.close(), this.artNet.close()]);
    this.smart.release();
    if (this.#engine && wasOnStage) this.#leave(this.#engine);
    else if (this.#engine) clearTimeout(this.#nextTick);
    this.#engine = undefined;
    await ended;
  }

  async close(): Promise<void> {
    clearInterval(this.#mending);
    await this.release();
    this.#forget();
    await this.usb.close();
  }

  /** By the console that is here. */
  get #isArmed(): boolean {
    return this.#armed && !this.#darkening;
  }

  #hasWayFrom(interfaces: readonly string[]): boolean {
    return this.routes.isUsableFrom(interfaces) || this.usb.isUsable;
  }

  #faultsFrom(interfaces: readonly string[]): readonly string[] {
    return [...this.routes.faultsAmong(interfaces), ...this.usb.faults];
  }

  /** Cables are plugged in again, and routers give new addresses: whatever was dark for that lights up by itself. */
  #mend(): Promise<void> {
    // Out of turn: Output Off waits for no interface that opens slowly.
    void this.usb.mend();
    return this.#inTurn(async () => {
      const cards = ownCards();
      await this.routes.follow(cards);
      if (this.#armed) await this.#network.open(this.routes.list, [...cards.keys()], this.routes.sourceId);
    });
  }

  async #endTest(): Promise<void> {
    await this.#test?.end();
    this.#test = undefined;
  }

  #darkenLater(): void {
    clearTimeout(this.#darkening);
    this.#darkening = setTimeout(() => void this.disarm(), RETURN_MS);
  }

  #stopDarkening(): void {
    clearTimeout(this.#darkening);
    this.#darkening = undefined;
  }

  #leave(engine: LightingEngine): void {
    this.#left = engine;
    this.#forgetting = setTimeout(() => this.#forget(), RETURN_MS);
  }

  #forget(): void {
    clearTimeout(this.#forgetting);
    if (this.#left) clearTimeout(this.#nextTick);
    this.#left = undefined;
  }

  /** A page that comes back begins with the show that it left: that one goes on. Gives what is still to be told. */
  #takeUp(left: LightingEngine, command: unknown): unknown {
    const { type, data, wasHeard } = asRecord(command);
    const isSame = wasHeard === true || begins(command, left.show);
    // After a recall it may be another show, which comes with what plays.
    const staysLit = isSame || asRecord(data).playback !== undefined;
    if (this.#darkening && staysLit) this.#darkenLater();
    else if (this.#darkening) void this.disarm();
    clearTimeout(this.#forgetting);
    this.#left = undefined;
    this.#isOnStage = isSame;
    if (!isSame) {
      clearTimeout(this.#nextTick);
      return command;
    }
    this.#engine = left;
    if (type === 'show') return undefined;
    if (wasHeard === true) return command;
    // A page that was reloaded knows its levels, but not how far the scene has come.
    return { ...asRecord(command), data: { playback: left.snapshot()?.playback, ...asRecord(data) } };
  }

  #startEngine(): LightingEngine {
    const engine = new LightingEngine({
      now: () => performance.now(),
      refused: (error) => this.#passing.note(error),
      output: (universes) => {
        this.#frameAt = performance.now();
        if (!this.#armed) return;
        void this.#network.send(universes);
        this.usb.send(universes);
      },
    });
    const run = () => {
      this.#nextTick = setTimeout(run, engine.engineTick());
    };
    run();
    this.#isOnStage = false;
    this.#engine = engine;
    return engine;
  }
}

/** Whether the command loads the very show that plays. What can't be read is for the engine to refuse. */
function begins(command: unknown, playing: LightingShow | undefined): boolean {
  const { show, data } = asRecord(command);
  try {
    return playing !== undefined && sameShowIgnoringLabels(playing, readLightingShow(show ?? asRecord(data).show));
  } catch {
    return false;
  }
}
