import { execFileSync } from 'node:child_process';
import { Peer } from './peer.ts';

/** GNOME's keyring on that bus, open, with a home of its own. */
export async function openKeyring(bus: string | undefined) {
  const peer = new Peer('keyring');
  const home = { HOME: peer.folder, XDG_DATA_HOME: peer.folder, XDG_RUNTIME_DIR: peer.folder };
  const env = { ...process.env, ...home, DBUS_SESSION_BUS_ADDRESS: bus };
  const ask = (...call: readonly string[]) => String(execFileSync('dbus-send', ['--print-reply', ...call], { env }));
  const daemon = 'printf secret | exec gnome-keyring-daemon --foreground --components=secrets --unlock';
  await peer.start(['sh', '-c', daemon], {
    env,
    isReady: () => ask('--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.ListNames').includes('.secrets'),
  });
  const service = ['--dest=org.freedesktop.secrets', '/org/freedesktop/secrets'];
  const login = 'array:objpath:/org/freedesktop/secrets/collection/login';
  return { lock: () => ask(...service, 'org.freedesktop.Secret.Service.Lock', login), close: () => peer.close() };
}
