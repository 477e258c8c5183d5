import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Fetch } from '../origin/request-forwarder.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import { findHelper } from '../runtime/helper-greeting.ts';
import { proofOf } from '../runtime/secret.ts';
import type { HelperStatus } from '../shared/bridge.ts';
import { asRecord } from '../shared/record.ts';
import { starterSoundPath, studioStarterPack } from '../shared/starter-pack.ts';
import { recorderEdit } from '../windows/recorder-edit-menu.ts';
import { checkGallery, checkHelpers, checkSongAudio, checkStudioDynamics } from './page-checks.ts';

/** Time for the helpers to come up, and for whatever the page does by itself to go wrong. */
const SETTLING_MS = 13_000;
const [REPORT, PICTURE] = ['desktop-audit.json', 'desktop-offline.png'];

/** What a feature script leaves in the page: `{ engine: { song }, close() }`. */
const TEST_OBJECT = 'window.corvellanAudit';

/** Stands in for the service: the one on its port is the operator's. */
export const offlineService: Fetch = async () =>
  Response.json({ error: 'Offline audit: online services unavailable' }, { status: 503 });

type SelfCheckOptions = {
  readonly selfCheckFolder: string;
  /** The file of a script with further checks; empty for none. */
  readonly featureCheckScript: string;
  readonly dataFolder: string;
  readonly encoderPort: number;
  readonly lightingPort: number;
  /** What the browser was started with. */
  readonly switches: readonly string[];
  helperStatus(): HelperStatus;
};

/** An installed copy checks itself, without network, account or operator. */
export class SelfCheck {
  readonly #window: PlatformWindow;
  readonly #options: SelfCheckOptions;
  readonly #errors: string[] = [];

  /** Before the page loads, so that none of its errors is missed. */
  constructor(window: PlatformWindow, options: SelfCheckOptions) {
    this.#window = window;
    this.#options = options;
    window.on('console-error', (text) => {
      // Being offline is the point.
      if (!/503|service.worker/i.test(text)) this.#errors.push(text.slice(0, 250));
    });
  }

  /** Fails with the first check that does, and leaves no report then: not that of an earlier run either. */
  async run(): Promise<void> {
    const {
      selfCheckFolder: folder,
      featureCheckScript,
      dataFolder,
      encoderPort,
      lightingPort,
      switches,
    } = this.#options;
    const prove = proofOf(dataFolder);
    for (const file of [REPORT, PICTURE]) await rm(join(folder, file), { force: true });
    await wait(SETTLING_MS);
    const report = {
      ...(await this.#inPage(checkGallery)),
      studioDynamics: await this.#inPage(checkStudioDynamics),
      songAudio: await this.#inPage(checkSongAudio, studioStarterPack.map(starterSoundPath)),
      ...(featureCheckScript && { songFeatures: await this.#checkFeatures(featureCheckScript) }),
      rendererHelpers: await this.#inPage(
        checkHelpers,
        await findHelper('encoder', encoderPort, prove),
        await findHelper('lighting', lightingPort, prove),
      ),
      status: this.#options.helperStatus(),
      errors: this.#errors,
      audioPriorityProtected: switches.includes('--disable-renderer-backgrounding'),
    };
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, REPORT), JSON.stringify(report, undefined, 2));
    await writeFile(join(folder, PICTURE), await this.#window.capturePage());
  }

  /** The script has quantized a first note from beat 0.28 to 0.25; the Edit menu must take that back and forth. */
  async #checkFeatures(file: string) {
    const window = this.#window;
    const result = await window.evaluate(await readFile(file, 'utf8'), { userGesture: true });
    const beatAfter = async (command: 'undo' | 'redo') => {
      await recorderEdit(window, command);
      await wait(80);
      return window.evaluate<number>(`${TEST_OBJECT}.engine.song.clips[0].notes[0].beat`);
    };
    const nativeMenuUndo = (await beatAfter('undo')) === 0.28;
    const nativeMenuRedo = (await beatAfter('redo')) === 0.25;
    await window.evaluate(`${TEST_OBJECT}.close()`);
    return { ...asRecord(result), nativeMenuUndo, nativeMenuRedo };
  }

  #inPage<Args extends readonly unknown[], Result>(check: (...args: Args) => Promise<Result>, ...args: Args) {
    return this.#window.evaluate<Result>(`(${check})(...${JSON.stringify(args)})`, { userGesture: true });
  }
}
