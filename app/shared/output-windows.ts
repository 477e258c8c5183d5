import type { OutputWindowLayout } from './bridge.ts';
import { isExactRecordOf, isFlag, isTextLike, isTextUpTo, isWholeWithin } from './check.ts';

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

const isPlace = isWholeWithin(-100_000, 100_000);
const isSpan = isWholeWithin(100, 32_768);

export const isOutputWindowLayout = isExactRecordOf<OutputWindowLayout>({
  key: isTextLike(KEY),
  bounds: isExactRecordOf<OutputWindowLayout['bounds']>({ x: isPlace, y: isPlace, width: isSpan, height: isSpan }),
  displayId: isTextUpTo(256),
  fullscreen: isFlag,
  maximized: isFlag,
});
