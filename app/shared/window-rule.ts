import { type Address, outputKey } from './output-windows.ts';

/**
 * What a new window is: one that the console fills itself (an audio tool, a screen's number), an output, or any web
 * page. Outputs may ask the host for pictures; the others have no way to it.
 */
export type WindowKind = 'tool' | 'output' | 'page';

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
  return address?.protocol === 'https:' ? 'page' : undefined;
}
