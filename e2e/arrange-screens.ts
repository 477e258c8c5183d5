import { once } from 'node:events';
import { connect } from 'node:net';
import type { Bounds } from '../app/platform/platform.ts';

const two = (value: number) => [value >> 8, value & 0xff];
const four = (value: number) => [0, 0, ...two(value)];

/** `socket`: where it is plugged in, from 1. Its name goes with that, wherever it stands. */
export type PluggedScreen = Bounds & { readonly socket?: number };

/**
 * Divides the picture of an X display into screens. Its server takes that from a viewer only: this is the shortest one
 * that speaks its protocol, RFB 3.8. Whoever films it needs a picture that is always as wide.
 */
export async function arrangeScreens(
  socketPath: string,
  screens: readonly PluggedScreen[],
  leastWidth = 0,
): Promise<void> {
  const server = connect(socketPath);
  const hear = async (bytes: number): Promise<Buffer> => {
    for (;;) {
      const heard: Buffer | null = server.read(bytes);
      if (heard) return heard;
      await once(server, 'readable');
    }
  };
  const say = (...bytes: readonly number[]) => server.write(Buffer.from(bytes));
  await hear(12);
  server.write('RFB 003.008\n');
  const [waysIn = 0] = await hear(1);
  await hear(waysIn);
  const noPassword = 1;
  say(noPassword);
  await hear(4);
  const besideOthers = 1;
  say(besideOthers);
  const desktop = await hear(24);
  await hear(desktop.readUInt32BE(20));

  const width = Math.max(leastWidth, ...screens.map((screen) => screen.x + screen.width));
  const height = Math.max(...screens.map((screen) => screen.height));
  const layout = screens.flatMap((screen, index) => [
    ...four(screen.socket ?? index + 1),
    ...[screen.x, screen.y, screen.width, screen.height].flatMap(two),
    ...four(0),
  ]);
  const understandsScreens = [2, 0, ...two(1), 0xff, 0xff, 0xfe, 0xcc];
  const arrange = [251, 0, ...two(width), ...two(height), screens.length, 0, ...layout];
  say(...understandsScreens, ...arrange);
  // The answer to this means that the rest was read: it asks for one point of the picture. A new picture forgets that it
  // was asked.
  const asking = setInterval(() => say(3, 0, ...[0, 0, 1, 1].flatMap(two)), 50);
  await hear(1);
  clearInterval(asking);
  server.end();
}
