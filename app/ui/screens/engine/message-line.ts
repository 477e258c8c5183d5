import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { Signal } from '../../shell/signal.ts';

export type Message = { readonly text: string; readonly tone: 'info' | 'warn' };

/** The one line on which the workspace answers. */
export class MessageLine extends Signal<Message | null> {
  constructor() {
    super(null);
  }

  say(text: string, tone: Message['tone'] = 'info'): void {
    this.set({ text, tone });
  }

  warn(text: string): void {
    this.say(text, 'warn');
  }

  fail(problem: unknown, fallback: string): void {
    this.warn(sentenceOf(problem, fallback));
  }
}
