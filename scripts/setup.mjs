// Sets up what a command needs. Runs before anything is installed, so it uses nothing but Node itself.
import { spawnSync } from 'node:child_process';
import { existsSync, lstatSync, readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { findChromium, findProgram } from './find-chromium.mjs';
import { enterFolder } from './folder-use.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** A program of each Debian package, by which it is found; for a Bible text, how the name of its module begins. */
const bibleTexts = { 'sword-text-web': 'engWEB', 'sword-text-kjv': 'engKJV' };
/** Where those packages note what they bring. */
const debianTexts = '/usr/share/sword/mods.d';
const desktop = {
  chromium: 'chromium',
  ffmpeg: 'ffmpeg',
  xdotool: 'xdotool',
  'x11-xserver-utils': 'xrandr',
  'xdg-utils': 'xdg-open',
  diatheke: 'diatheke',
  udev: 'udevadm',
  'pulseaudio-utils': 'parec',
  'util-linux': 'setpriv',
  ...bibleTexts,
};
const virtualDesktop = {
  'tigervnc-standalone-server': 'Xvnc',
  openbox: 'openbox',
  imagemagick: 'compare',
  'zbar-tools': 'zbarimg',
  'x11-xkb-utils': 'setxkbmap',
  dbus: 'dbus-daemon',
  'dbus-bin': 'dbus-send',
};
const ubuntuChromium = 'chromium-browser';
/** The real programs that tests speak to. Only Debian's own list tells whether one is installed. */
const peers = Object.fromEntries(
  [
    'pulseaudio',
    'zam-plugins',
    'dpf-source',
    'g++',
    'nginx-light',
    'libnginx-mod-rtmp',
    'ola',
    'liblo-tools',
    'socat',
    'iproute2',
    'python3-gi',
    'gir1.2-gst-rtsp-server-1.0',
    'gstreamer1.0-plugins-base',
    'gstreamer1.0-plugins-good',
    'gstreamer1.0-plugins-ugly',
    'gnome-keyring',
    'libnss3-tools',
    'libglib2.0-bin',
    'gsettings-desktop-schemas',
    'openssl',
  ].map((name) => [name, '']),
);
/** What Debian would keep running of them, as arguments of `systemctl`. Tests start their own. */
const peerServices = {
  'nginx-light': ['--now', 'nginx'],
  ola: ['--now', 'olad'],
  'gnome-keyring': ['--global', 'gnome-keyring-daemon.service', 'gnome-keyring-daemon.socket'],
  pulseaudio: ['--global', 'pulseaudio.service', 'pulseaudio.socket'],
};
const onLinux = {
  serve: {},
  start: desktop,
  try: { ...desktop, ...virtualDesktop, ...peers },
  test: { ...desktop, ...virtualDesktop, ...peers },
};
/** All that Windows and macOS have a use for. */
const elsewhere = { chromium: 'a browser (Chrome, Chromium or Edge)', ffmpeg: 'ffmpeg' };

/**
 * Ends the process, with one sentence, when the command can't work here. Only `start` goes on without its system
 * packages: a browser elsewhere can show the console too.
 * @param {{ for: keyof typeof onLinux }} purpose
 */
export async function prepare({ for: command }) {
  checkNode();
  if ((await enterFolder()).isFirst) installNpmPackages();
  const { platform } = process;
  const needed = needsOf(command, platform);
  if (!needed) {
    console.error(`npm run ${command} works on Linux only.`);
    process.exit(1);
  }
  const missing = missingSystemPackages(needed);
  if (missing.length === 0 || (await installSystemPackages(missing))) return;
  const isDebian = Boolean(findProgram('apt-get'));
  const stillMissing = missingSystemPackages(needed);
  const archive = isDebian ? archiveOf(stillMissing) : '';
  console.error(adviceOn(stillMissing, { platform, isDebian, archive }));
  if (command !== 'start') process.exit(1);
}

/**
 * By their Debian packages. Nothing where the command can't work.
 * @param {keyof typeof onLinux} command @param {NodeJS.Platform} platform
 * @returns {Record<string, string> | undefined}
 */
export function needsOf(command, platform) {
  if (platform === 'linux' || command === 'serve') return onLinux[command];
  return command === 'start' ? { chromium: 'chromium', ffmpeg: 'ffmpeg' } : undefined;
}

/**
 * What to install by hand, as it is called on this system.
 * @param {string[]} missing
 * @param {{ platform: NodeJS.Platform, isDebian: boolean, archive?: string }} system `archive`: as for `offered`
 */
export function adviceOn(missing, { platform, isDebian, archive = '' }) {
  const names = isDebian ? offered(missing, archive) : [];
  if (names.length > 0) return `Please run: sudo apt-get install ${names.join(' ')}`;
  const bibles = Object.entries(bibleTexts).map(([name, module]) => [name, `the SWORD Bible ${module.slice(3)}`]);
  /** @type {Record<string, string>} */
  const signs = platform === 'linux' ? { ...onLinux.test, ...Object.fromEntries(bibles) } : elsewhere;
  return `Please install ${sentenceList(missing.map((name) => signs[name] || name))}.`;
}

/**
 * What the system's archive has of the packages. One that it lacks would have it refuse all the others. Ubuntu's Chromium
 * goes by another name.
 * @param {string[]} names @param {string} archive what `apt-cache policy` tells of them; nothing while there are no lists
 */
export function offered(names, archive) {
  if (!archive) return names;
  const known = [...archive.matchAll(/^(\S+):\n.*\n {2}Candidate: (?!\(none\))/gm)].map(([, name]) => name);
  return names
    .map((name) => (name === 'chromium' && !known.includes(name) ? ubuntuChromium : name))
    .filter((name) => known.includes(name));
}

/** @param {string[]} names */
function archiveOf(names) {
  const env = { ...process.env, LC_ALL: 'C' };
  return spawnSync('apt-cache', ['policy', ...names, ubuntuChromium], { env, encoding: 'utf8' }).stdout ?? '';
}

function checkNode() {
  const [wanted = ''] = /\d+/.exec(readJson('package.json').engines.node) ?? [];
  if (Number.parseInt(process.versions.node, 10) >= Number(wanted)) return;
  console.error(`Node ${wanted} or newer is needed; this is Node ${process.versions.node}.`);
  process.exit(1);
}

function installNpmPackages() {
  if (hasLocked(readJson('package-lock.json'), readJson('node_modules/.package-lock.json'))) return;
  if (lstatSync(`${root}node_modules`, { throwIfNoEntry: false })?.isSymbolicLink()) {
    // npm would empty the folder that others share.
    console.error('node_modules is a link to packages of another version. Run "npm ci" where it leads.');
    process.exit(1);
  }
  console.log('Installing npm packages ...');
  const { status } = spawnSync('npm', ['ci', '--include=dev', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status === 0) return;
  console.error('The npm packages could not be installed. Is this computer online?');
  process.exit(1);
}

/** @typedef {{ packages?: Record<string, { version?: string, optional?: boolean, devOptional?: boolean }> }} Lock */

/**
 * Whether every locked package is installed in its version. Optional ones may be missing: they are for other systems.
 * @param {Lock} locked
 * @param {Lock} installed what npm notes in `node_modules`
 */
export function hasLocked({ packages = {} }, { packages: installed = {} }) {
  return Object.entries(packages).every(([path, { version, optional, devOptional }]) => {
    const found = installed[path];
    return path === '' || (found ? found.version === version : optional || devOptional);
  });
}

/** @param {string} path @returns {any} */
function readJson(path) {
  try {
    return JSON.parse(readFileSync(root + path, 'utf8'));
  } catch {
    return {};
  }
}

/** @param {Record<string, string>} packages */
function missingSystemPackages(packages) {
  return Object.entries(packages)
    .filter(([name, sign]) => !isInstalled(name, sign))
    .map(([name]) => name);
}

/** @param {string} name @param {string} sign */
function isInstalled(name, sign) {
  if (name === 'chromium') return Boolean(findChromium());
  if (name in peers) {
    const { stdout } = spawnSync('dpkg-query', ['--status', name], { encoding: 'utf8' });
    // Elsewhere nobody can tell, and the test that lacks its peer says so.
    return !findProgram('dpkg-query') || stdout.includes('Status: install ok installed');
  }
  return name in bibleTexts ? hasBibleText(sign) : Boolean(findProgram(sign));
}

/** @param {string} sign */
function hasBibleText(sign) {
  // `diatheke` knows every place, and takes longer to say so than the rest of the setup together.
  if (existsSync(debianTexts) && readdirSync(debianTexts).some((name) => name.startsWith(sign))) return true;
  const { stdout } = spawnSync('diatheke', ['-b', 'system', '-k', 'modulelistnames'], { encoding: 'utf8' });
  return Boolean(stdout?.includes(sign));
}

/** @param {string[]} names @returns {Promise<boolean>} whether they are installed now */
async function installSystemPackages(names) {
  const isRoot = process.getuid?.() === 0;
  const mayInstall = isRoot || spawnSync('sudo', ['-n', 'true']).status === 0;
  if (!findProgram('apt-get') || !mayInstall || !(await isWanted(names))) return false;
  console.log(`Installing ${sentenceList(names)} ...`);
  /** @param {string[]} words */
  const asRoot = (...words) => {
    const command = ['env', 'DEBIAN_FRONTEND=noninteractive', ...words];
    const [program = '', ...rest] = isRoot ? command : ['sudo', '-n', ...command];
    return spawnSync(program, rest, { stdio: ['ignore', 'ignore', 'inherit'] }).status === 0;
  };
  /** @param {string[]} packages @param {string[]} options */
  const install = (packages, ...options) =>
    packages.length === 0 || asRoot('apt-get', '-qq', 'install', '--yes', ...options, ...packages);
  // Without fresh lists the packages may still be found in the old ones.
  asRoot('apt-get', '-qq', 'update');
  const packages = offered(names, archiveOf(names));
  if (!install(packages.filter((name) => !(name in peers)))) return false;
  if (packages.includes(ubuntuChromium)) {
    console.log(
      'Ubuntu’s Chromium is a snap, which may hear no MIDI controller. Google Chrome is used where it is installed.',
    );
  }

  // A peer displaces nothing of this computer, such as its sound server. What was there before stays as it runs.
  const fresh = Object.entries(peerServices).filter(
    ([name]) => packages.includes(name) && !(name === 'nginx-light' && existsSync('/usr/sbin/nginx')),
  );
  const isDone = install(
    packages.filter((name) => name in peers),
    '--no-install-recommends',
    '--no-remove',
  );
  if (existsSync('/run/systemd/system'))
    for (const [, service] of fresh) asRoot('systemctl', '--quiet', 'disable', ...service);
  return isDone && packages.length === names.length;
}

/** Asks whoever sits at the terminal. A build machine wants what it needs. @param {string[]} names */
async function isWanted(names) {
  if (!process.stdin.isTTY || process.env.CI) return true;
  // Loaded late: a Node that is too old for it must still get to say so.
  const { createInterface } = await import('node:readline/promises');
  const terminal = createInterface({ input: process.stdin, output: process.stdout });
  const question = terminal.question(`Corvellan needs ${sentenceList(names)}. Install now? [Y/n] `);
  // Ctrl+C ends the whole command.
  const answer = await question.catch(() => process.exit(130));
  terminal.close();
  return !/^n/i.test(answer.trim());
}

/** @param {string[]} names */
const sentenceList = (names) => new Intl.ListFormat('en').format(names);
