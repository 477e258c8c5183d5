import { once } from 'node:events';
import { connect } from 'node:net';
import type { Bounds } from '../app/platform/platform.ts';

const two = (value: number) => [value >> 8, value & 0xff];
const four = (value: number) => [0, 0, ...two(value)];

/**
 * Divides the picture of an X display into screens. Its server takes that from a viewer only: this is the shortest one
 * that speaks its protocol, RFB 3.8.
 */
export async function arrangeScreens(socketPath: string, screens: readonly Bounds[]): Promise<void> {
  const server = connect(socketPath);
  const hear = () => once(server, 'data');
  const say = async (...bytes: readonly number[]) => {
    server.write(Buffer.from(bytes));
    await hear();
  };
  await hear();
  server.write('RFB 003.008\n');
  await hear();
  const noPassword = 1;
  await say(noPassword);
  const besideOthers = 1;
  await say(besideOthers);

  const width = Math.max(...screens.map((screen) => screen.x + screen.width));
  const height = Math.max(...screens.map((screen) => screen.height));
  const layout = screens.flatMap((screen, index) => [
    ...four(index + 1),
    ...[screen.x, screen.y, screen.width, screen.height].flatMap(two),
    ...four(0),
  ]);
  const understandsScreens = [2, 0, ...two(1), 0xff, 0xff, 0xfe, 0xcc];
  const arrange = [251, 0, ...two(width), ...two(height), screens.length, 0, ...layout];
  // The answer to this means that the rest was read: it asks for one point of the picture.
  const look = [3, 0, ...[0, 0, 1, 1].flatMap(two)];
  await say(...understandsScreens, ...arrange, ...look);
  server.end();
}
