/*
 * Carries out what the operator asks of PTZ cameras and keeps the dialog's state. Actions pass
 * through one runner, which ends a hold, marks the operation as running, sends it and stores the
 * list that comes back. Requests go to the desktop bridge, or to the demo while that is on. A poll
 * fetches the list in the background and reports to a status of its own. Holds bypass the runner,
 * and must end before the demo is switched on or off, because their stop goes to whichever is in
 * force at that moment.
 */
import type { PtzCameraInfo, PtzCameraList, PtzMove, PtzRequest, PtzVelocity } from '../../../shared/ptz.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { poll } from '../../../shared/waiting.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { PTZ_SOURCES, ptzBridge } from '../../video/engine/ptz-devices.ts';
import { answerAsDemo, demoCamera } from '../model/demo-camera.ts';
import { firstDialogState, isEmpty, selectedCamera, shownList } from '../model/ptz-dialog.ts';
import { startPtzMove } from './ptz-hold.ts';

const REFRESH_MS = 2000;
const NONE_FOUND = 'No cameras found yet. Check that the camera and this computer are on the same network.';

const wordsOf = (problem: unknown, otherwise = 'Camera action could not finish.'): string =>
  problem instanceof Error ? problem.message : otherwise;

/** What the operator does with network cameras, and with the demo camera in their place. */
export class PtzDesk {
  readonly state = new Signal(firstDialogState);
  readonly status = new Status();
  /** Apart: a list that came in the background says nothing of what the operator did, nor the other way round. */
  readonly refreshing = new Status();
  /**
   * Stays set after the hold has ended; calling it again does nothing.
   */
  #endHold: (() => void) | undefined;
  #hasSearched = false;

  /** For as long as the dialog is open: keeps its list fresh, and ends a hold whose release might go unseen. */
  attend(): () => void {
    // The controller itself serves as the listeners' options: they take its signal, so one abort
    // removes both.
    const stop = new AbortController();
    window.addEventListener('blur', this.stopPtzMove, stop);
    document.addEventListener('visibilitychange', this.stopPtzMove, stop);
    const stopRefreshing = poll(REFRESH_MS, () => void this.#refresh());
    return () => {
      stop.abort();
      stopRefreshing();
      this.stopPtzMove();
    };
  }

  /** Nothing after a refusal, which the status line tells. */
  async runPtzAction(request: PtzRequest): Promise<PtzCameraList | undefined> {
    this.stopPtzMove();
    this.state.change({ running: [...this.state.get().running, request.op] });
    this.status.say('');
    try {
      const list = await this.#ptzRequest(request);
      // The demo's list holds the demo camera alone. Stored here, it would replace the real
      // cameras that come back when the demo ends.
      if (this.state.get().demo) return list;
      this.state.change({ list });
      window.dispatchEvent(new Event(PTZ_SOURCES));
      return list;
    } catch (problem) {
      this.status.fail(wordsOf(problem));
    } finally {
      // Read afresh, since other actions may have begun or ended meanwhile. One entry goes: when
      // the scan of ['scan', 'connect'] ends, ['connect'] is left, and two runs of the same
      // operation are counted apart.
      const { running } = this.state.get();
      this.state.change({ running: running.toSpliced(running.indexOf(request.op), 1) });
    }
  }

  async search(): Promise<void> {
    // Set before the first wait, so that a poll in the meantime does not start a search of its
    // own.
    this.#hasSearched = true;
    const list = await this.runPtzAction({ op: 'scan' });
    // After a refusal there is no list, and the reason already in the status line stays.
    if (list && isEmpty(list)) this.status.say(NONE_FOUND);
  }

  async findAtAddress(): Promise<void> {
    const list = await this.runPtzAction({ op: 'manual', address: this.state.get().address });
    if (list?.id) this.add(list.id);
  }

  /** With empty fields: one camera's login is not sent to another. */
  add(selectedId: string): void {
    this.stopPtzMove();
    this.state.change({ selectedId, isAdding: true, username: '', password: '' });
  }

  choose({ id, connected, remembered }: PtzCameraInfo): void {
    this.stopPtzMove();
    this.state.change({ selectedId: id, isAdding: false });
    // A remembered camera connects as soon as it is chosen; one without a saved login waits for
    // the operator.
    if (!connected && remembered) void this.connect('saved');
  }

  async connect(login: 'typed' | 'saved'): Promise<void> {
    const { selectedId: id, username, password, remember } = this.state.get();
    // With a saved login no name or password is sent, even if the fields hold some.
    const fields = login === 'typed' ? { username, password, remember } : { remember: true };
    const list = await this.runPtzAction({ op: 'connect', id, ...fields });
    // The operator may have chosen another camera while this one connected. Then its form stays
    // open, with what was typed in it.
    if (list && this.state.get().selectedId === id) this.state.change({ isAdding: false, password: '' });
  }

  async saveShot(): Promise<void> {
    const { selectedId: id, shotName: name } = this.state.get();
    // After a refusal the name stays in the field for another try.
    if (await this.runPtzAction({ op: 'preset-save', id, name })) this.state.change({ shotName: '' });
  }

  async remove(id: string): Promise<void> {
    if (await this.runPtzAction({ op: 'remove', id })) this.state.change({ selectedId: '' });
  }

  /** The returned function ends this hold, and no later one. */
  hold({ pan, tilt, zoom }: PtzVelocity): (() => void) | undefined {
    // Gives no hold while the camera is not connected or an action runs. The direction is scaled
    // by the chosen speed: a pan of 1 at the first speed of 0.3 is sent as 0.3.
    const state = this.state.get();
    const { selectedId, running, speed } = state;
    if (!selectedCamera(state)?.connected || running.length > 0) return;
    // The earlier hold sends its stop before the new one sends its first move.
    this.stopPtzMove();
    this.status.say('');
    this.#endHold = startPtzMove(
      selectedId,
      { pan: pan * speed, tilt: tilt * speed, zoom: zoom * speed },
      {
        send: (request) => this.#ptzRequest(request),
        onRefusal: (problem) => this.status.fail(wordsOf(problem, 'Camera stopped.')),
      },
    );
    return this.#endHold;
  }

  /**
   * An arrow function, because it is handed to the window and the document as a listener and must
   * keep its desk.
   */
  readonly stopPtzMove = (): void => this.#endHold?.();

  startDemoCamera(): void {
    // Comes before the demo is set: it ends a hold, and that stop must still reach the real
    // camera.
    this.add(demoCamera.id);
    this.state.change({ demo: demoCamera, isAdding: false });
    this.status.say('Try the controls. This demo never sends commands to a camera.');
  }

  exitDemoCamera(): void {
    // While the demo is still on, so that it answers its own stop. What it says of that is cleared
    // below.
    this.stopPtzMove();
    this.state.change({ demo: null, selectedId: '' });
    this.status.say('');
    // The poll fetched nothing during the demo, so the list may be old.
    void this.#refresh();
  }

  close(): void {
    this.stopPtzMove();
  }

  async #refresh(): Promise<void> {
    const ptz = ptzBridge();
    if (!ptz || this.state.get().demo) return;
    try {
      const list = await ptz({ op: 'list' });
      this.state.change({ list });
      this.refreshing.say('');
      // The first empty list starts one search by itself. The demo is asked for again because it
      // may have begun while the list was on its way.
      if (isEmpty(list) && !this.#hasSearched && !this.state.get().demo) await this.search();
    } catch (problem) {
      this.refreshing.fail(wordsOf(problem));
    }
  }

  /**
   * A request answers with the camera list; the answer to a move is left unknown, as a hold makes
   * no use of it.
   */
  #ptzRequest(request: PtzRequest): Promise<PtzCameraList>;
  #ptzRequest(request: PtzRequest | PtzMove): Promise<unknown>;
  async #ptzRequest(request: PtzRequest | PtzMove): Promise<unknown> {
    const { demo } = this.state.get();
    // Before the bridge is looked for, so the demo also works where there is none.
    if (demo) {
      const { camera, status } = answerAsDemo(demo, request, randomUuid);
      this.state.change({ demo: camera });
      if (status) this.status.say(status);
      // Read again after the change, so that the list holds the camera as it now is.
      return shownList(this.state.get());
    }
    const ptz = ptzBridge();
    if (!ptz) throw new Refusal('Open the installed Corvellan desktop app to connect PTZ cameras.');
    return ptz(request);
  }
}

export const ptzDesk: EngineMaker<PtzDesk> = () => new PtzDesk();
