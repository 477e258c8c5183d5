import type { MessageBox } from '../shared/host-dialogs.ts';
import { within } from '../shared/waiting.ts';
import type { ConsolePage } from './console-page.ts';

/** A page that is silent for so long shows no box either. */
const SIGN_OF_LIFE_MS = 4000;

/** The host's questions to the operator: on the console, and in a window of their own when its page can't show them. */
export class MessageBoxes {
  readonly #page: ConsolePage;
  readonly #showAlone: (box: MessageBox) => Promise<string | undefined>;

  constructor(page: ConsolePage, showAlone: (box: MessageBox) => Promise<string | undefined>) {
    this.#page = page;
    this.#showAlone = showAlone;
  }

  /** The button that was chosen. Never fails: a box that nobody answered was cancelled. */
  show<const Button extends string>(box: MessageBox<Button>): Promise<Button> {
    return chosenIn(box, this.#ask(box));
  }

  /** The same for a question about the console's page, which may hang again before it is answered. */
  showBeside<const Button extends string>(box: MessageBox<Button>): Promise<Button> {
    return chosenIn(box, this.#showAlone(box));
  }

  async #ask(box: MessageBox): Promise<string | undefined> {
    const page = this.#page;
    const shown = page.show().then(() => page.window.evaluate<boolean>('true'));
    const isAlive = await within(SIGN_OF_LIFE_MS, shown).catch(() => false);
    return (isAlive ? await page.ask('message-box', box) : undefined) ?? this.#showAlone(box);
  }
}

async function chosenIn<Button extends string>(
  { buttons, cancel }: MessageBox<Button>,
  asked: Promise<string | undefined>,
): Promise<Button> {
  const answer = await asked.catch(() => undefined);
  return buttons.find((button) => button === answer) ?? cancel;
}
