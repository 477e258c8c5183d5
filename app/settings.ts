import { homedir } from 'node:os';
import { delimiter, join, resolve } from 'node:path';
import { dataHome } from './data-home.ts';
import type { ConnectablePlatform } from './shared/connectable-platforms.ts';

/**
 * What one deployment may set differently. The host and the service read it from here; the interface asks the service
 * for its share (`/api/settings`), so a plain browser and the desktop program agree.
 */
const env = (name: string, fallback: string): string => process.env[name] || fallback;

/** From where the person stood: npm runs its scripts in the project's folder. */
const pathOf = (path: string): string => path && resolve(process.env.INIT_CWD ?? '', path);

/** Names the folder in which an installed copy checks itself, apart from the operator's data and helpers. */
const selfCheckFolder = pathOf(env('CORVELLAN_DESKTOP_AUDIT', ''));

const usualPluginFolders = [join(homedir(), '.vst3'), '/usr/lib/vst3', '/usr/local/lib/vst3'];

const ports = [
  'PORT',
  'CORVELLAN_HTTPS_PORT',
  'CORVELLAN_ENCODER_PORT',
  'CORVELLAN_LIGHTING_PORT',
  'CORVELLAN_LIGHTING_OSC_PORT',
];

/** What to say to whoever has set a port that is none. */
export function portProblem(variables: NodeJS.ProcessEnv = process.env): string | undefined {
  const isPort = (text: string) => /^\d{1,5}$/.test(text) && Number(text) <= 65_535;
  const wrong = ports.find((name) => variables[name] && !isPort(variables[name]));
  return wrong && `${wrong} must be a number from 0 to 65535, and is “${variables[wrong]}”.`;
}

const aiKey = env('CORVELLAN_AI_KEY', '');

export const settings = {
  isSelfCheck: selfCheckFolder !== '',
  selfCheckFolder,
  /** The file of a script that the self-check runs in the page, with further checks. */
  featureCheckScript: pathOf(env('CORVELLAN_DESKTOP_FEATURE_AUDIT', '')),
  /** The https origin that the interface lives under. `.internal` is reserved for private use: nobody else owns it. */
  serviceOrigin: env('CORVELLAN_ORIGIN', 'https://corvellan.internal'),
  /** Accounts, the browser profile, certificates and logs of this installation. */
  dataFolder: selfCheckFolder
    ? resolve(selfCheckFolder, 'isolated-profile')
    : env('CORVELLAN_DATA', join(dataHome(process, homedir()), 'corvellan-halvane')),
  /** Where the service listens on this computer. */
  servicePort: Number(env('PORT', '19300')),
  /** Where the encoder bridge listens on this computer. Should another program do so, it takes one of the next ports. */
  encoderPort: Number(env('CORVELLAN_ENCODER_PORT', selfCheckFolder ? '19881' : '19777')),
  ffmpegPath: env('FFMPEG_PATH', 'ffmpeg'),
  /** A file with the certificates to trust for RTMPS, for a server with one of its own. Empty: the system's. */
  rtmpsCertificates: env('CORVELLAN_RTMPS_CERTIFICATES', ''),
  /** Where the lighting companion does, by the same rule. */
  lightingPort: Number(env('CORVELLAN_LIGHTING_PORT', selfCheckFolder ? '19481' : '19408')),
  /** Where it hears OSC from programs of this computer, once the operator has switched that on. */
  lightingOscPort: Number(env('CORVELLAN_LIGHTING_OSC_PORT', '19409')),
  /** Bench mode: the companion sends no show, and the Fixture Builder may drive single channels of one light. */
  usbChannelTest: env('CORVELLAN_USB_CHANNEL_TEST', '') === '1',
  /** The state of the Open Fixture Library that `npm run fixtures` takes, and where its ZIP files are kept. */
  fixtureLibraryCommit: env('CORVELLAN_FIXTURE_LIBRARY_COMMIT', '9322c2d2108913eb6740c8b93f080c311ca41702'),
  fixtureLibraryAddress: env(
    'CORVELLAN_FIXTURE_LIBRARY_ADDRESS',
    'https://github.com/OpenLightingProject/open-fixture-library/archive',
  ),
  /** Where VST3 plug-ins are installed. Several folders stand apart as in `PATH`. */
  pluginFolders: env('CORVELLAN_VST3_PATH', usualPluginFolders.join(delimiter)).split(delimiter),
  /** Plug-ins that take longer for a block of sound are ended, and left alone until the operator tries them again. */
  pluginBlockMs: Number(env('CORVELLAN_VST3_BLOCK_MS', '200')),
  /** 1: the companion is started with `--hue-hardware`, and may pair with a Hue bridge. */
  hueHardware: env('CORVELLAN_HUE_HARDWARE', '') === '1',
  /** Where the operator reads how to come by the local key of a Tuya bulb, and how to link an app account for that. */
  tuyaSetupAddress: env('CORVELLAN_TUYA_SETUP', 'https://github.com/codetheweb/tuyapi/blob/master/docs/SETUP.md'),
  tuyaLinkingAddress: env('CORVELLAN_TUYA_LINKING', 'https://developer.tuya.com/en/docs/iot/link-devices'),
  version: env('CORVELLAN_VERSION', '0.1.0'),
  manualAddress: env('CORVELLAN_MANUAL', '/manual'),
  /** The built-in account of the administrator's page. Its e-mail only names the owner of local data. */
  administratorEmail: env('CORVELLAN_ADMIN_EMAIL', 'administrator@corvellan.internal'),
  /**
   * Where phones and receivers in the building reach this computer, such as `http://192.168.1.20:19300`. The whole service
   * is then open to the local network. Empty: other devices get only the Remote and guest rooms, while those are on.
   */
  networkAddress: env('CORVELLAN_NETWORK_ADDRESS', '').replace(/\/+$/, ''),
  /** Where the service listens for other devices, with TLS. */
  httpsPort: Number(env('CORVELLAN_HTTPS_PORT', '19301')),
  /** The PEM files of your own certificate for that port, and of its key. Empty: one is made, and browsers warn once. */
  httpsCertificate: env('CORVELLAN_HTTPS_CERTIFICATE', ''),
  httpsKey: env('CORVELLAN_HTTPS_KEY', ''),
  /** Where the router forwards that port from, for guests outside the building, such as `https://example.org:19301`. */
  guestAddress: env('CORVELLAN_GUEST_ADDRESS', ''),
  /** STUN and TURN servers for guests outside the building, such as `stun:example.org turn:example.org`. */
  guestIceAddresses: env('CORVELLAN_GUEST_ICE', '').match(/[^\s,]+/g) ?? [],
  /** The account at those TURN servers. Every invited guest's browser learns it. */
  guestRelayUser: env('CORVELLAN_GUEST_RELAY_USER', ''),
  guestRelayPassword: env('CORVELLAN_GUEST_RELAY_PASSWORD', ''),
  /** Who answers a Bible reference with its passage. Unless set, our own service does, from the texts installed here. */
  biblePassageAddress: env('CORVELLAN_BIBLE_PASSAGES', '/api/bible/passages').replace(/\/+$/, ''),
  /** Who answers with whole chapters, which the Swahili translation is read from. */
  bibleChapterAddress: env('CORVELLAN_BIBLE_CHAPTERS', '/api/bible/chapters').replace(/\/+$/, ''),
  /** The key of the provider that paints the AI Studio's pictures, at its owner's cost. Empty: nothing is generated. */
  aiKey,
  hasAiKey: aiKey !== '',
  /** That provider, or another one that answers `/images/generations` as it does. */
  aiAddress: env('CORVELLAN_AI_ADDRESS', 'https://api.openai.com/v1').replace(/\/+$/, ''),
  /** It has to know the sizes 1536x1024, 1024x1024 and 1024x1536. */
  aiModel: env('CORVELLAN_AI_MODEL', 'gpt-image-1'),
  /** The owner's own app at each streaming platform, and where the platform answers. Without one, nobody can connect. */
  platforms: {
    youtube: {
      clientId: env('GOOGLE_CLIENT_ID', ''),
      clientSecret: env('GOOGLE_CLIENT_SECRET', ''),
      signInAddress: env('GOOGLE_SIGN_IN_ADDRESS', 'https://accounts.google.com/o/oauth2/v2/auth'),
      tokenAddress: env('GOOGLE_TOKEN_ADDRESS', 'https://oauth2.googleapis.com/token'),
      apiAddress: env('YOUTUBE_API_ADDRESS', 'https://www.googleapis.com/youtube/v3'),
    },
    facebook: {
      clientId: env('FACEBOOK_APP_ID', ''),
      clientSecret: env('FACEBOOK_APP_SECRET', ''),
      signInAddress: env('FACEBOOK_SIGN_IN_ADDRESS', 'https://www.facebook.com/dialog/oauth'),
      tokenAddress: env('FACEBOOK_TOKEN_ADDRESS', 'https://graph.facebook.com/oauth/access_token'),
      apiAddress: env('FACEBOOK_API_ADDRESS', 'https://graph.facebook.com'),
    },
    tiktok: {
      clientId: env('TIKTOK_CLIENT_KEY', ''),
      clientSecret: env('TIKTOK_CLIENT_SECRET', ''),
      signInAddress: env('TIKTOK_SIGN_IN_ADDRESS', 'https://www.tiktok.com/v2/auth/authorize/'),
      tokenAddress: env('TIKTOK_TOKEN_ADDRESS', 'https://open.tiktokapis.com/v2/oauth/token/'),
      apiAddress: env('TIKTOK_API_ADDRESS', 'https://open.tiktokapis.com/v2'),
    },
  } satisfies Readonly<Record<ConnectablePlatform, unknown>>,
  /** Where the owner registers an app with TikTok. */
  tiktokDeveloperAddress: env('TIKTOK_DEVELOPER_ADDRESS', 'https://developers.tiktok.com/apps/'),
} as const;

/** What the interface may know of the settings. */
const toldToInterface = [
  'version',
  'manualAddress',
  'administratorEmail',
  'networkAddress',
  'tiktokDeveloperAddress',
  'tuyaSetupAddress',
  'tuyaLinkingAddress',
  'biblePassageAddress',
  'bibleChapterAddress',
  'hasAiKey',
] as const;

export type InterfaceSettings = Pick<typeof settings, (typeof toldToInterface)[number]>;

export const interfaceSettings = () =>
  Object.fromEntries(toldToInterface.map((name) => [name, settings[name]])) as InterfaceSettings;
