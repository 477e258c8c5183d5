/** What is used of the serial library. */
export type SerialPorts = {
  list(): Promise<readonly ListedPort[]>;
  open(line: { path: string; baudRate: number; stopBits: 1 | 2 }): Promise<SerialPort>;
};

type ListedPort = { readonly path: string } & {
  readonly [detail in 'manufacturer' | 'serialNumber' | 'vendorId' | 'productId']?: string;
};

export type SerialPort = {
  write(bytes: Buffer): Promise<void>;
  set(lines: { brk: boolean; rts: boolean }): Promise<void>;
  drain(): Promise<void>;
  close(): Promise<void>;
};

/** Nothing where the native library doesn't load: the network works without it. */
export async function loadSerialPorts(): Promise<SerialPorts | undefined> {
  try {
    return (await import('@serialport/bindings-cpp')).autoDetect();
  } catch {
    return undefined;
  }
}
