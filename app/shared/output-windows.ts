import type { OutputWindowLayout } from './bridge.ts';

const feeds = ['program', 'stage', 'clean'];
const KEY = /^(program|(channel|screen):[a-zA-Z0-9_-]{1,160}|receiver:(program|stage|clean))$/;

/** More saved windows than this is no layout of ours. */
export const MOST_OUTPUT_WINDOWS = 32;

/** A parsed address, as the browser and Node have it. */
export type Address = {
  readonly href: string;
  readonly protocol: string;
  readonly origin: string;
  readonly pathname: string;
  readonly searchParams: { get(name: string): string | null };
};

/** A window that shows a channel on a screen of a venue. It is not the channel's own, and no snapshot holds it. */
export const isScreenKey = (key: string): boolean => key.startsWith('screen:');

/** Which output an address is: `program`, `channel:<id>`, `screen:<id>` or `receiver:<feed>`. Nothing for any other. */
export function outputKey(address: Address | null, origin: string): string | undefined {
  if (address?.origin !== origin || address.pathname !== '/') return undefined;
  const program = address.searchParams.get('output') === 'program';
  const channel = address.searchParams.get('channel');
  const receiver = address.searchParams.get('receiver');
  const screen = address.searchParams.get('screen');
  if (program && channel !== null) return screen === null ? `channel:${channel}` : `screen:${screen}`;
  if (receiver !== null && feeds.includes(receiver)) return `receiver:${receiver}`;
  return program ? 'program' : undefined;
}

export function isOutputWindowLayout(value: unknown): value is OutputWindowLayout {
  return (
    hasExactly(value, ['key', 'bounds', 'displayId', 'fullscreen', 'maximized']) &&
    typeof value.key === 'string' &&
    KEY.test(value.key) &&
    isBounds(value.bounds) &&
    typeof value.displayId === 'string' &&
    value.displayId.length <= 256 &&
    typeof value.fullscreen === 'boolean' &&
    typeof value.maximized === 'boolean'
  );
}

function isBounds(value: unknown): boolean {
  if (!hasExactly(value, ['x', 'y', 'width', 'height'])) return false;
  const within = (number: unknown, least: number, most: number) =>
    Number.isInteger(number) && Number(number) >= least && Number(number) <= most;
  return (
    within(value.x, -100_000, 100_000) &&
    within(value.y, -100_000, 100_000) &&
    within(value.width, 100, 32_768) &&
    within(value.height, 100, 32_768)
  );
}

function hasExactly<K extends string>(value: unknown, members: readonly K[]): value is Record<K, unknown> {
  return (
    typeof value === 'object' &&
    value !== null &&
    Object.keys(value).length === members.length &&
    members.every((member) => Object.hasOwn(value, member))
  );
}
