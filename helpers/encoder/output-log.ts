import { withoutAddresses } from '../../app/shared/encoder-api.ts';

const KEPT_LINES = 40;
const LONGEST_LINE = 400;

/** Behind the name of whoever speaks, as in "[tls @ 0x55] [error] ". */
const LEVEL = /^((?:\[[^\]]* @ \w+\] )*)\[(\w+)\] /;
const isComplaint = (level: string): boolean => ['error', 'fatal', 'panic'].includes(level);

/** What one ffmpeg has said, without its address and key: its last complaints, and its newest line of progress. */
export class OutputLog {
  /** It knows its input, and turns to the server next. */
  hasCalled = false;
  /** The server has let it in. */
  isAdmitted = false;
  readonly #secrets: readonly RegExp[];
  #lines: readonly string[] = [];
  #progress = '';
  /** Kept back until it is whole: half a key wouldn't be recognised. */
  #begun = '';

  constructor(rtmpUrl: string) {
    // A server may quote any part of the address. Nobody tells us which of them is the key.
    const parts = rtmpUrl.split(/[/?&=@:]/).slice(1);
    this.#secrets = parts
      .filter(Boolean)
      .map((part) => new RegExp(`(?<![a-z\\d])${part.replace(/[^\w]/g, '\\$&')}(?![a-z\\d])`, 'gi'));
  }

  get text(): string {
    return [...this.#lines, this.#progress].join('\n').trim();
  }

  add(text: string): void {
    const lines = (this.#begun + text).split(/[\r\n]/);
    this.#begun = lines.pop() ?? '';
    for (const line of lines) this.#take(line);
  }

  #take(line: string): void {
    const [, , level = 'error'] = LEVEL.exec(line) ?? [];
    const told = line.replace(LEVEL, '$1');
    this.hasCalled ||= told.startsWith('Input #');
    this.isAdmitted ||= told.startsWith('Stream mapping:');
    if (/^frame=[\w\s=.:/+-]+$/.test(told)) this.#progress = told.trim();
    else if (isComplaint(level) && told.trim()) this.#lines = [...this.#lines, this.#redacted(told)].slice(-KEPT_LINES);
  }

  #redacted(line: string): string {
    const told = this.#secrets.reduce((rest, secret) => rest.replace(secret, '***'), withoutAddresses(line));
    return told.slice(0, LONGEST_LINE);
  }
}
