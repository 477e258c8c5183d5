import { type Address, outputKey } from './output-windows.ts';

/**
 * What a new window is: one that the console fills itself (an audio tool, a screen's number), an output, the console
 * once more, or any web page. A console may ask the host whatever the main window may, and outputs for pictures; the
 * others have no way to it.
 */
export type WindowKind = 'tool' | 'output' | 'console' | 'page';

/** The name of the window of "Pop Out". */
export const FLOATING_CONSOLE = 'corvellan-floating-console';

type WindowRequest = {
  /** Nothing where the address can't be read. */
  readonly address: Address | null;
  readonly frameName: string;
  readonly fromConsole: boolean;
};

const TOOL = /^corvellan-(audio-(recorder|builtin|fx|fx-[\w-]+)|identify-[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12})$/;

/** What a page may open. Nothing: the window is denied. */
export function windowKind({ address, frameName, fromConsole }: WindowRequest, origin: string): WindowKind | undefined {
  if (fromConsole && address?.href === 'about:blank' && TOOL.test(frameName)) return 'tool';
  if (fromConsole && outputKey(address, origin)) return 'output';
  if (fromConsole && frameName === FLOATING_CONSOLE && address?.origin === origin) return 'console';
  return address?.protocol === 'https:' ? 'page' : undefined;
}
