/** The installers that a service may offer. `feed` names the folder of its release record; `url` is on the service. */
export const desktopDownloads = {
  windows: {
    feed: 'desktop',
    url: '/downloads/Corvellan-Halvane-Desktop-Windows-x64-Setup.exe',
    name: 'Windows',
    detail: 'Windows 10 / 11 · 64-bit',
  },
  mac: {
    feed: 'mac-desktop',
    url: '/downloads/Corvellan-Halvane-Desktop-Mac-x64-LOCAL-UNSIGNED.dmg',
    name: 'Mac',
    detail: 'Intel Mac · Preview DMG',
  },
} as const;

export type DesktopPlatform = keyof typeof desktopDownloads;

/** Where the service tells of an installer's newest release. */
export const releaseFeedPath = ({ feed }: { readonly feed: string }): string => `/downloads/${feed}/latest.json`;

/** The lighting companion by itself, for a console in a browser on Windows. */
export const lightingDownloads = {
  companion: '/Corvellan-Lighting-Windows-x64.zip',
  checksum: '/Corvellan-Lighting-Windows-x64.zip.sha256',
} as const;
