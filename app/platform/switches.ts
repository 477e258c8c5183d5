export type ChromiumStart = {
  /** Where the browser keeps cookies, storage and its caches. */
  readonly profileFolder: string;
  readonly origin: string;
  /** Where the origin is answered on this computer. */
  readonly port: number;
  /** SHA-256 of the certificate's public key (SPKI), in base64. */
  readonly certificateFingerprint: string;
  /** As root the browser can't start its sandbox. */
  readonly isRoot: boolean;
  /** There is an X display, if only for programs that know no other. */
  readonly hasX11: boolean;
};

/** Stands there, in the console's own black, until the host loads the first page. */
export const blank = `data:text/html,<title>Corvellan Halvane</title><style>html{background:${encodeURIComponent('#0c0d10')}}</style>`;

/** Windows that grow show their toolkit's ground for a moment: dark, in a dark room. */
export const chromiumEnvironment = { GTK_THEME: 'Adwaita:dark' } as const;

/** The name under which a task bar gathers our windows, apart from those of the person's own browser. */
const WINDOW_CLASS = '--class=Corvellan';

/** The browser offers nothing of its own, and calls nobody. */
const quiet = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // After an automatic login the keyring asks for its password, and nothing opens until somebody has answered.
  '--password-store=basic',
  '--disable-features=Translate',
];

/** How to start the browser. Its control pipe is expected on descriptors 3 (it reads) and 4 (it writes). */
export function chromiumSwitches(start: ChromiumStart): string[] {
  const { profileFolder, origin, port, certificateFingerprint, isRoot, hasX11 } = start;
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    `--host-resolver-rules=MAP ${new URL(origin).hostname}:443 127.0.0.1:${port}`,
    `--ignore-certificate-errors-spki-list=${certificateFingerprint}`,
    // Otherwise full screen comes with "press and hold Esc" over the picture.
    '--kiosk',
    // Likewise what the browser itself draws.
    '--force-dark-mode',
    // A page that is loaded again after a crash begins white, in front of the audience. This darkens that
    // ground, and recolours no page that calls itself dark, as all of ours do.
    '--enable-features=WebContentsForceDark',
    `--app=${blank}`,
    WINDOW_CLASS,
    // A service goes on while its windows are covered.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    // Who may open what is the host's word.
    '--disable-popup-blocking',
    '--autoplay-policy=no-user-gesture-required',
    // Without a graphics processor moving backgrounds would be black. These windows draw only our own shaders.
    '--enable-unsafe-swiftshader',
    // A shared screen goes from window to window also on a computer without a network.
    '--allow-loopback-in-peer-connection',
    // A swipe over the console would leave its page.
    '--overscroll-history-navigation=0',
    ...quiet,
    // Under Wayland no program may say where its windows stand.
    ...(hasX11 ? ['--ozone-platform=x11'] : []),
    ...(isRoot ? ['--no-sandbox'] : []),
  ];
}

/** Started with these, the browser only asks the one that runs on the profile for another window like its first. */
export function windowSwitches({ profileFolder, isRoot }: Pick<ChromiumStart, 'profileFolder' | 'isRoot'>): string[] {
  return [`--user-data-dir=${profileFolder}`, `--app=${blank}`, ...(isRoot ? ['--no-sandbox'] : [])];
}

/** How to start a browser that shows one small page. It ends when whoever holds its control pipe does. */
export function boxSwitches(profileFolder: string, address: string): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    `--app=${address}`,
    WINDOW_CLASS,
    '--window-size=520,230',
    '--enable-logging=stderr',
    '--force-dark-mode',
    '--disable-gpu',
    ...quiet,
    // Root has no sandbox; the second switch keeps the warning about that off the box.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

/** How to start the browser that renders web links. It knows nothing of our origin or certificate. */
export function offscreenSwitches(profileFolder: string): string[] {
  return [
    '--headless',
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    '--no-startup-window',
    // Plain http and ws, also of workers and to this computer, go to a port where nobody answers.
    '--proxy-server=http=127.0.0.1:9',
    '--proxy-bypass-list=<-loopback>;wss://*',
    '--deny-permission-prompts',
    '--mute-audio',
    '--autoplay-policy=no-user-gesture-required',
    '--hide-scrollbars',
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    ...quiet,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

/** Whatever a page might get started finds no screen, no sound and no desktop. */
export const offscreenEnvironment = {
  DISPLAY: undefined,
  WAYLAND_DISPLAY: undefined,
  DBUS_SESSION_BUS_ADDRESS: 'disabled:',
  PULSE_SERVER: 'unix:/dev/null',
} as const;
