import { setTimeout as wait } from 'node:timers/promises';
import type { UsbDriver, UsbDriverId } from '../../../app/shared/lighting/companion-status.ts';
import type { SerialPort } from './serial-ports.ts';

type SerialDriver = Omit<UsbDriver, 'id'> & {
  readonly line: { readonly baudRate: number; readonly stopBits: 1 | 2 };
  /** Takes its copy of the slots at once, and ends when the port is ready for the next frame. */
  write(port: SerialPort, slots: Uint8Array): Promise<void>;
};

const START_CODE = 0;

/** A uDMX interface is no serial port, so this companion can't serve one. */
export type SerialDriverId = Exclude<UsbDriverId, 'udmx'>;

export const serialDrivers: Readonly<Record<SerialDriverId, SerialDriver>> = {
  'usb-pro': {
    name: 'Buffered USB DMX / Pro protocol',
    description: 'The interface times the DMX signal itself',
    line: { baudRate: 57_600, stopBits: 1 },
    // Start, "send DMX", the length of 513 with its low byte first; at the end, the stop.
    write: (port, slots) => port.write(Buffer.from([0x7e, 0x06, 0x01, 0x02, START_CODE, ...slots, 0xe7])),
  },
  'open-dmx': {
    name: 'Open DMX / raw serial',
    description: 'This computer times the DMX signal',
    line: { baudRate: 250_000, stopBits: 2 },
    async write(port, slots) {
      const frame = Buffer.from([START_CODE, ...slots]);
      // With RTS on, the interface listens instead of sending.
      await port.set({ brk: true, rts: false });
      await wait(1);
      await port.set({ brk: false, rts: false });
      await port.write(frame);
      // The next break must not cut into it.
      await port.drain();
    },
  },
};

export const isSerialDriverId = (value: unknown): value is SerialDriverId =>
  typeof value === 'string' && Object.hasOwn(serialDrivers, value);

export const serialDriverIds = Object.keys(serialDrivers).filter(isSerialDriverId);
