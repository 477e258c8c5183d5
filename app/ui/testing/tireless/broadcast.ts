/*
 * Builds a house in which broadcasts and takes can be started, stopped and robbed of what they
 * need, and a rule that watches whether they survive. The constructor swaps the transports, the
 * disk and the microphones for ones held in memory. The house's own actions toggle faults on these
 * and note their names in a shared set. The rule compares what ran before a step with what runs
 * after it, and reads that set and the standing troubles to decide whether an end is excused.
 */
import { vi } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import { takeRecorder } from '../../recorder/engine/recorder.ts';
import { recorderPanel } from '../../recorder/engine/recorder-panel.ts';
import { MemoryHost } from '../../recorder/testing/memory-host.ts';
import type { Production } from '../../shell/engine/production.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import { encoderClient } from '../../streaming/engine/encoder/encoder-client.ts';
import { programFeeds } from '../../streaming/engine/program-feeds.ts';
import { recordingShelf } from '../../streaming/engine/recording/recording-shelf.ts';
import { streamAudio } from '../../streaming/engine/stream-audio.ts';
import { streamControl } from '../../streaming/engine/stream-control.ts';
import { updateDestination } from '../../streaming/operations/destinations.ts';
import { EncoderHelper, TimedRecorder } from '../../streaming/testing/encoder-helper.ts';
import type { Action, Level, Pick, Rule } from './operator.ts';
import { Stream, Track } from './page-stand-in.ts';
import { standInForAudio } from './silent-audio.ts';
import { StateHouse } from './state-house.ts';

const TAKE = 'Record takes';
const NEXT_TAKE = 'A take is stopped, and the next one begins';
const GO_LIVE = 'Go Live and record';
const LIVE_AGAIN = 'The broadcast is stopped, and goes on';

const DISK = 'the disk fails or works again';
const SERVER = 'the server leaves or comes back';
const ENCODER = 'the encoder hangs or answers again';

/** Who may have to do with sound and picture; then those without whom a broadcast can fail all the same. */
const actors = [
  ...['mixer', 'streaming', 'outputs', 'a mixer scene is recalled', 'Undo', 'Redo', 'a tab is opened'],
  ...['a snapshot is saved', 'a snapshot is recalled', 'a snapshot is saved and recalled'],
  ...['the project is saved and opened', 'a strip gets another input', 'the mixer starts or stops'],
  ...['a guest comes', 'a guest leaves', 'a guest goes on or off air', 'a minute passes', TAKE, NEXT_TAKE, GO_LIVE],
  ...[LIVE_AGAIN, 'Pause the take', DISK, SERVER, ENCODER, 'a microphone is pulled or plugged in'],
];
/**
 * The place of 'a guest comes' in the list above: 7, 3 and 3 names stand before it. The second
 * beginning slices from here, so a name added to the first three rows has to raise this number
 * too.
 */
const PEERS = 13;

/** Microphones that can be pulled. */
class Microphones extends EventTarget {
  /**
   * Tracks handed out since the last pull.
   */
  readonly #open: Track[] = [];
  isPlugged = true;
  enumerateDevices = async () => (this.isPlugged ? [{ deviceId: 'desk', kind: 'audioinput', label: 'Desk' }] : []);
  getUserMedia = async () => {
    // The same error name that browsers give when no device fits.
    if (!this.isPlugged) throw new DOMException('Requested device not found', 'NotFoundError');
    const track = new Track('audio');
    this.#open.push(track);
    return new Stream([track]);
  };
  replug(): void {
    this.isPlugged = !this.isPlugged;
    // Splicing empties the list while it ends the tracks, so the next pull meets only tracks that
    // were opened after this one.
    if (!this.isPlugged) for (const track of this.#open.splice(0)) track.end();
    this.dispatchEvent(new Event('devicechange'));
  }
}

/** A disk that is written to, a server that is sent to, and microphones: each can fail, and come back. */
export class BroadcastHouse extends StateHouse {
  /** Those of them that have failed. */
  readonly failed = new Set<string>();
  readonly #host: MemoryHost;
  readonly #helper: EncoderHelper;
  readonly #microphones: Microphones;

  constructor() {
    // Held in locals first, because the callbacks given to super need them and `this` can't be
    // touched until super has returned.
    const [host, helper, microphones] = [new MemoryHost(), new EncoderHelper(), new Microphones()];
    super(
      {},
      (production) => furnish(production, host, helper),
      () => {
        standInForAudio();
        vi.stubGlobal('navigator', { mediaDevices: microphones });
        TimedRecorder.types = /./;
        vi.stubGlobal('MediaRecorder', TimedRecorder);
      },
    );
    this.#host = host;
    this.#helper = helper;
    this.#microphones = microphones;
  }

  override actions(): readonly Action[] {
    const { engines } = this.production;
    const panel = engines.get(recorderPanel);
    const control = engines.get(streamControl);
    const own: Readonly<Record<string, () => unknown>> = {
      [TAKE]: () => panel.record(),
      [NEXT_TAKE]: () => panel.stopAndSave().then(() => panel.record()),
      'Pause the take': () => panel.recorder.pause(),
      [GO_LIVE]: () => control.goLive(true),
      [LIVE_AGAIN]: () => control.stopAll().then(() => control.goLive(true)),
      [DISK]: () => {
        // The hook itself is the state: a write hook means that the disk is broken, and an empty
        // object takes the fault away. No separate flag can fall out of step with it.
        const isBroken = this.#host.before.write !== undefined;
        this.#host.before = isBroken ? {} : { write: () => Promise.reject(new Refusal('The disk is full')) };
      },
      [SERVER]: () => {
        // Asks the helper with an empty request only to see whether it has a complaint now. The
        // answer is the toggle's state: '' means that the server is there.
        const isAway = this.#helper.failure('', { outputs: [], hardwareAcceleration: false, inputFormat: '' }) !== '';
        this.#helper.failure = () => (isAway ? '' : 'Connection refused');
        // A server that comes back restarts nothing here. The outputs that it dropped stay stopped
        // until the program starts them again.
        if (isAway) return;
        for (const [id, one] of this.#helper.outputs) {
          // Setting a key that the map already has adds no entry, so the loop over the same map
          // still ends.
          this.#helper.outputs.set(id, { ...one, running: false, diagnostic: 'Connection refused' });
        }
      },
      [ENCODER]: () => {
        // '/health' is the probe for the present state. /./ matches any path that isn't empty, so
        // nothing is answered; /^$/ matches none of them, so all is answered again.
        this.#helper.ignores = this.#helper.ignores.test('/health') ? /^$/ : /./;
      },
      'a microphone is pulled or plugged in': () => this.#microphones.replug(),
    };
    return [
      ...super.actions().map((action) => ({
        ...action,
        // Only the streaming operations are narrowed. The other actions get the pick as it came.
        prepare: (pick: Pick) => action.prepare(action.name === 'streaming' ? byOperators(pick) : pick),
      })),
      ...Object.entries(own).map(([name, act]) => ({
        name,
        // The name goes into the set at the press and stays there after the peer is back, so an
        // end that follows late can still be excused. Presses such as Go Live land there too, but
        // no run lists them among its needs.
        prepare: () => () => {
          this.failed.add(name);
          // A press is over before what it began: a start waits for its server.
          void act();
        },
      })),
    ];
  }

  override async settle(): Promise<void> {
    // Moves the mocked clock in steps that let promises run between timers, so chains of waits and
    // answers within these three seconds get their turn.
    await vi.advanceTimersByTimeAsync(3000);
  }
}

function furnish({ shell, engines }: Production, host: MemoryHost, helper: EncoderHelper): void {
  // Overwrites members on the engines that this production uses, so the program's own code runs
  // down to the transport and only the far end is replaced.
  Object.assign(engines.get(takeRecorder), { multitrack: host.multitrack });
  Object.assign(engines.get(encoderClient), { transport: helper.transport });
  // There is no picture here, and no store for it.
  Object.assign(engines.get(programFeeds), {
    async streamProgramFeed() {
      const sound = await engines.get(streamAudio).ensureStreamAudio();
      const stream = new MediaStream([new Track('video') as unknown as MediaStreamTrack, ...sound.getAudioTracks()]);
      // Counts pictures by the clock: after 1600 ms it says 100. The count grows without anybody
      // drawing.
      return { stream, pictures: () => Math.round(performance.now() / 16), repeat() {}, stop() {} };
    },
  });
  Object.assign(engines.get(recordingShelf), { opened: Promise.resolve(), put: async () => {} });
  shell.run(updateDestination, 'stream-twitch', { enabled: true, streamKey: 'key' });
}

/** What only the broadcast itself reports. */
const isReport = /^(mark|take)[A-Z]/;
/**
 * Wraps a pick so that names such as 'markLive' or 'takeAnswer' are gone before the choice is
 * made. A pick without names can't be judged and keeps its whole list.
 */
const byOperators =
  (pick: Pick): Pick =>
  (from, nameOf) =>
    pick(
      from.filter((one, place) => !nameOf || !isReport.test(nameOf(one, place))),
      nameOf,
    );

type Running = {
  readonly what: string;
  readonly isOn: (house: BroadcastHouse) => boolean;
  readonly stop: RegExp;
  /** Without them it can't go on. */
  readonly needs: readonly string[];
  /** What stands at the foot then. */
  readonly trouble: RegExp;
};

/**
 * The stop patterns are tested against the text of the step, so they have to follow the action
 * names above. A run with empty needs can't be excused at all: 'recording' may end by its Stop
 * only, even while a trouble stands.
 */
const runs: readonly Running[] = [
  {
    what: 'take',
    // A paused take still counts as on, so 'Pause the take' is no end.
    isOn: ({ production }) => /recording|paused/.test(production.engines.get(takeRecorder).status.state),
    stop: /^A take is stopped|^the mixer starts or stops$/,
    needs: [DISK],
    trouble: /^Multitrack recording/,
  },
  {
    what: 'recording',
    isOn: ({ state }) => state.streaming.recording,
    stop: /^The broadcast is stopped/,
    needs: [],
    trouble: /recording/i,
  },
  {
    what: 'stream',
    isOn: ({ state }) => state.streaming.live,
    stop: /^The broadcast is stopped/,
    needs: [SERVER, ENCODER],
    trouble: /stream/i,
  },
  {
    what: 'way to Twitch',
    // Without a delivery the state is '', which counts as not running.
    isOn: ({ state }) => /sending|slow/.test(state.streaming.deliveries['stream-twitch']?.state ?? ''),
    stop: /^The broadcast is stopped|^streaming › .*[dD]estination/,
    needs: [SERVER, ENCODER],
    trouble: /^Twitch gets no stream|^Stream: /,
  },
];

const endsByItsOwn: Rule<BroadcastHouse> = {
  sentence:
    'A take, a recording and a stream end only by their own Stop, or for want of what they need, with a standing trouble',
  watch(house, step) {
    // Taken before the step; the returned function runs after it. What only starts during the step
    // is not judged until the next one.
    const running = runs.filter(({ isOn }) => isOn(house));
    return () => {
      const told = house.production.engines.get(troubles).standing.get();
      // Both halves are required: something it needs has failed, and the foot says so. A failed
      // server with no standing trouble is a broken rule.
      const isExcused = ({ needs, trouble }: Running) =>
        needs.some((peer) => house.failed.has(peer)) && told.some(({ sentence }) => trouble.test(sentence));
      // Only the first loss in the order of the runs is told. If a step ends both the stream and
      // the way to Twitch, the complaint names the stream.
      const lost = running.find((one) => !one.isOn(house) && !one.stop.test(step) && !isExcused(one));
      return (
        lost &&
        `The ${lost.what} has ended. The foot says: ${told.map(({ sentence }) => sentence).join('; ') || 'No troubles'}`
      );
    };
  },
};

export const broadcastLevel: Level<BroadcastHouse> = {
  open: () => new BroadcastHouse(),
  rules: [endsByItsOwn],
  length: 60,
  beginnings: [
    { lines: [GO_LIVE, TAKE], actors },
    { lines: [GO_LIVE, TAKE], actors: actors.slice(PEERS) },
  ],
};
