import { withoutAddresses } from '../../app/shared/encoder-api.ts';

const KEPT_LINES = 40;
const LONGEST_LINE = 400;

/** What one ffmpeg has said, without its address and key: its last complaints, and its newest line of progress. */
export class OutputLog {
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

  /** ffmpeg counts frames only once the server has let it in. */
  get hasProgress(): boolean {
    return this.#progress !== '';
  }

  add(text: string): void {
    const lines = (this.#begun + text).split(/[\r\n]/);
    this.#begun = lines.pop() ?? '';
    for (const line of lines) {
      if (/^frame=[\w\s=.:/+-]+$/.test(line)) this.#progress = line.trim();
      else if (line.trim()) this.#lines = [...this.#lines, this.#redacted(line)].slice(-KEPT_LINES);
    }
  }

  #redacted(line: string): string {
    const told = this.#secrets.reduce((rest, secret) => rest.replace(secret, '***'), withoutAddresses(line));
    return told.slice(0, LONGEST_LINE);
  }
}
