/*
 * Sends one fixture's baseline to a USB output again and again, with one channel open to change.
 * The constructor starts the frames and the expiry, `hold` sets the channel and renews the time,
 * and `end` stops both and leaves the baseline behind. The owner has to call `end`, since the
 * expiry only reports and the frames go on until then.
 */
import { randomUUID } from 'node:crypto';
import { isByte } from '../../../app/shared/check.ts';
import { SLOTS } from '../../../app/shared/lighting/show.ts';
import { isIntegerInRange, isList } from '../../../app/shared/lighting/values.ts';
import { isWorksheetFootprint } from '../../../app/shared/lighting/worksheet.ts';
import type { Loose } from '../../../app/shared/record.ts';
import { refuseUnless } from '../../../app/shared/refusal.ts';
import type { UsbOutput } from './usb-output.ts';

const HOLD_MS = 10_000;
const FRAME_MS = 25;

/** One channel of one light on the bench. Its other channels hold their home bytes, and every other address 0. */
export class ChannelTest {
  readonly session = randomUUID();
  readonly #usb: UsbOutput;
  readonly #universe: number;
  readonly #address: number;
  readonly #baseline = new Uint8Array(SLOTS);
  readonly #slots: Uint8Array;
  readonly #frames: NodeJS.Timeout;
  readonly #expiry: NodeJS.Timeout;
  #heldSince = performance.now();

  /** It sends from now on. `expired` has to end it. */
  constructor(wish: Loose, usb: UsbOutput, universe: number, expired: () => void) {
    const { confirm, baselineConfirmed, startAddress, homes, channel } = wish;
    refuseUnless(confirm === true && baselineConfirmed === true, 'The test and its baseline must be confirmed');
    refuseUnless(
      isList(homes) && isWorksheetFootprint(homes.length) && homes.every(isByte),
      'The baseline must be 1 to 64 bytes',
    );
    // With two home bytes the highest start is 511. This and the other checks run before the
    // timers start, so a refused wish leaves nothing running.
    refuseUnless(isIntegerInRange(startAddress, 1, SLOTS + 1 - homes.length), 'The fixture must fit addresses 1–512');
    refuseUnless(isIntegerInRange(channel, 1, homes.length), 'Choose one channel of the fixture');
    this.#usb = usb;
    this.#universe = universe;
    // Addresses count from 1: start 2 and channel 2 give address 3, which is index 2 in the
    // arrays.
    this.#address = startAddress + channel - 1;
    this.#baseline.set(homes, startAddress - 1);
    // A copy, so that `hold` can't change the baseline that `end` sends.
    this.#slots = this.#baseline.slice();
    // Each frame reads the same array, so a held value goes out with the next one, within about 25
    // ms.
    this.#frames = setInterval(() => usb.send(new Map([[universe, this.#slots]])), FRAME_MS);
    this.#expiry = setTimeout(expired, HOLD_MS);
  }

  status() {
    const expiresInMs = Math.max(0, Math.round(this.#heldSince + HOLD_MS - performance.now()));
    return { address: this.#address, value: this.#slots[this.#address - 1], expiresInMs };
  }

  hold(value: unknown): void {
    refuseUnless(isByte(value), 'A test byte is a whole number from 0 to 255');
    this.#slots[this.#address - 1] = value;
    this.#heldSince = performance.now();
    // Starts the full 10 seconds again. `#heldSince` must move along with it, or `status` would
    // report the wrong time left.
    this.#expiry.refresh();
  }

  /** The interface holds its last frame, so that is the baseline. */
  end(): Promise<void> {
    // The frames stop first, so that none can follow the baseline and put the test value back.
    clearInterval(this.#frames);
    clearTimeout(this.#expiry);
    return this.#usb.end(new Map([[this.#universe, this.#baseline]]));
  }
}
