import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { cameraLogin } from '../app/cameras/testing/onvif-camera.ts';
import type { Desktop } from './desktop.ts';
import type { Page } from './door.ts';
import { openKeyring } from './peers/keyring.ts';
import { openVenueNetwork } from './peers/network.ts';
import { openNetworkCamera, serveIn } from './peers/network-camera.ts';
import { webSite } from './peers/web-site.ts';

const strap = '<div id=strap style="position:fixed;inset:70% 0 0;background:#0000ff80;font:60px serif">Grace</div>';
const pages = {
  '/still': strap,
  '/moving': `${strap}<script>strap.animate({ textIndent: '900px' }, { duration: 3000, iterations: Infinity })</script>`,
};

/** Puts the program on a network with a camera and a provider of graphics, on a desktop with a keyring. Needs root. */
export async function openCameraBooth(desktop: Desktop) {
  const network = await openVenueNetwork();
  const { booth, stage } = network;
  // The cameras have a network of their own: the internet lies elsewhere.
  await booth.run('ip', 'link', 'add', 'uplink', 'type', 'veth', 'peer', 'name', 'router');
  await booth.run('ip', 'address', 'add', '10.78.0.1/24', 'dev', 'uplink');
  for (const end of ['uplink', 'router']) await booth.run('ip', 'link', 'set', end, 'up');
  await booth.run('ip', 'route', 'replace', 'default', 'dev', 'uplink');
  const [camera, site, keyring] = await Promise.all([
    openNetworkCamera(stage),
    serveIn(stage, 443, webSite(desktop.folder, stage.address, pages)),
    openKeyring(desktop.screens.env.DBUS_SESSION_BUS_ADDRESS),
  ]);
  desktop.setHome(desktop.folder);
  desktop.startInside((start) => booth.enter(start));
  return {
    camera,
    linkTo: (page: keyof typeof pages) => `https://${stage.address}${page}`,
    /** The booth's computer has no network at all from now on. */
    cutOff: () => Promise.all(['eth0', 'uplink'].map((link) => booth.run('ip', 'link', 'delete', link))),
    close: async () => void (await Promise.all([camera, site, keyring, network].map((peer) => peer.close()))),
  };
}

/** The dialog's first opening searches by itself. */
export async function connectCamera({ console }: Desktop): Promise<void> {
  await console.press('PTZ cameras');
  await console.reads('Pulpit camera');
  await console.press('Add camera');
  await console.fill('Camera username', cameraLogin.username);
  await console.fill('Camera password', cameraLogin.password);
  await console.press('Connect');
  await console.reads('Connected · Acme 300');
}

/** Red, green and blue in the left of a page, so far down; each from 0 to 4. */
export async function colorOf(page: Page, folder: string, down: number): Promise<string> {
  const file = join(folder, 'color.png');
  await page.capture(file);
  const format = ['r', 'g', 'b'].map((part) => `%[fx:round(4*p{w/5,h*${down}}.${part})]`).join('');
  return String(execFileSync('convert', [file, '-format', format, 'info:']));
}
