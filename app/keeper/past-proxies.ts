import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

const PATIENCE_MS = 2000;
/** One argument of a program holds 128 KB, and this grows by a third on its way into it. */
const LONGEST_SCRIPT = 90_000;

/** What the person has set on the desktop. */
type DesktopProxies = {
  /** The address of a script that finds the proxy for each address. */
  readonly script?: string;
  readonly http?: string | undefined;
  readonly https?: string | undefined;
  readonly socks?: string | undefined;
  readonly except?: readonly string[];
};

type Env = NodeJS.ProcessEnv;
type Start = { readonly switches: readonly string[]; readonly env: { readonly no_proxy: string } };

/**
 * How the browser reaches `host`, the console's own name, past the proxies of this computer. All else goes by them as
 * before: nothing excepts a single name from the desktop's settings, so the browser is told them anew.
 */
export async function pastProxies(host: string, env: Env): Promise<Start> {
  const no_proxy = [env.no_proxy || env.NO_PROXY, host].filter(Boolean).join(',');
  // Without such settings the browser finds none either.
  const desktop = await desktopProxies(env).catch(() => ({}));
  return { switches: await switchesFor(host, desktop).catch(() => []), env: { no_proxy } };
}

/** Where the browser would look. */
async function desktopProxies(env: Env): Promise<DesktopProxies> {
  const { XDG_CURRENT_DESKTOP: desktop = '', XDG_CONFIG_HOME, HOME = '' } = env;
  if (/KDE/i.test(desktop)) {
    return ofKde(await readFile(join(XDG_CONFIG_HOME || join(HOME, '.config'), 'kioslaverc'), 'utf8'));
  }
  if (!/GNOME|Unity|Cinnamon|Deepin|Pantheon|UKUI/i.test(desktop)) return {};
  const question = ['list-recursively', 'org.gnome.system.proxy'];
  return ofGnome((await run('gsettings', question, { env, timeout: PATIENCE_MS })).stdout);
}

const FOUND_BY_NAME = 'http://wpad/wpad.dat';

/** Lines such as `org.gnome.system.proxy.http host 'proxy.example'`. */
function ofGnome(text: string): DesktopProxies {
  const settingOf = (key: string) =>
    new RegExp(`^org\\.gnome\\.system\\.proxy${key} (.*)$`, 'm').exec(text)?.[1]?.replace(/^'(.*)'$/, '$1') ?? '';
  const mode = settingOf(' mode');
  if (mode === 'auto') return { script: settingOf(' autoconfig-url') || FOUND_BY_NAME };
  if (mode !== 'manual') return {};
  const at = (kind: string): string | undefined => {
    const [name, port] = [settingOf(`\\.${kind} host`), settingOf(`\\.${kind} port`)];
    return name && port !== '0' ? `${name}:${port}` : undefined;
  };
  const except = [...settingOf(' ignore-hosts').matchAll(/'([^']+)'/g)].map(([, name = '']) => name);
  return { http: at('http'), https: at('https') ?? at('http'), socks: at('socks'), except };
}

/** Lines such as `httpProxy=http://proxy.example 8080`. */
function ofKde(text: string): DesktopProxies {
  const settingOf = (key: string) => new RegExp(`^${key}=(.*)$`, 'm').exec(text)?.[1] ?? '';
  const [manual, scripted, discovered] = ['1', '2', '3'];
  const kind = settingOf('ProxyType');
  if (kind === scripted) return { script: settingOf('Proxy Config Script') };
  if (kind === discovered) return { script: FOUND_BY_NAME };
  if (kind !== manual) return {};
  const at = (key: string) =>
    settingOf(key)
      .replace(/^\w+:\/\//, '')
      .replace(' ', ':') || undefined;
  const except = settingOf('NoProxyFor')
    .split(/[\s,]+/)
    .filter(Boolean);
  return { http: at('httpProxy'), https: at('httpsProxy'), socks: at('socksProxy'), except };
}

async function switchesFor(host: string, desktop: DesktopProxies): Promise<readonly string[]> {
  const { script, http, https, socks, except = [] } = desktop;
  if (script) {
    const answer = await fetch(script, { signal: AbortSignal.timeout(PATIENCE_MS) });
    return answer.ok ? scripted(host, await answer.text()) : [];
  }
  const proxies = [http && `http=${http}`, https && `https=${https}`, socks && `socks=socks5://${socks}`].filter(
    Boolean,
  );
  if (proxies.length === 0) return [];
  return [`--proxy-server=${proxies.join(';')}`, `--proxy-bypass-list=${[...except, host].join(';')}`];
}

function scripted(host: string, script: string): readonly string[] {
  if (script.length > LONGEST_SCRIPT) return [];
  const whole = `${script}
    var byDesktop = FindProxyForURL;
    FindProxyForURL = function (url, host) { return host === ${JSON.stringify(host)} ? "DIRECT" : byDesktop(url, host); };`;
  return [`--proxy-pac-url=data:application/x-ns-proxy-autoconfig;base64,${Buffer.from(whole).toString('base64')}`];
}
