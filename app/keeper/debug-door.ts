import { readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { WebSocket } from 'ws';

/**
 * Where a test speaks the browser's protocol beside the host, in texts that end with a zero byte, as on the control
 * pipe. Gives the switch that the browser needs for it.
 */
export function openDebugDoor(path: string, profileFolder: string): string {
  const portFile = join(profileFolder, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  rmSync(path, { force: true });
  const server = createServer((client) => {
    client.on('error', () => {});
    try {
      const [port, address] = readFileSync(portFile, 'utf8').split('\n');
      const browser = new WebSocket(`ws://127.0.0.1:${port}${address}`, { perMessageDeflate: false });
      let rest = Buffer.alloc(0);
      client.pause();
      browser.on('open', () => client.resume());
      browser.on('message', (message) => client.write(`${message}\0`));
      browser.on('error', () => client.destroy());
      browser.on('close', () => client.destroy());
      client.on('close', () => browser.terminate());
      client.on('data', (data) => {
        rest = Buffer.concat([rest, data]);
        for (let end = rest.indexOf(0); end !== -1; end = rest.indexOf(0)) {
          if (end > 0) browser.send(rest.subarray(0, end).toString());
          rest = rest.subarray(end + 1);
        }
      });
    } catch {
      // The browser isn't up yet.
      client.destroy();
    }
  });
  server.listen(path);
  server.unref();
  return '--remote-debugging-port=0';
}
