import type { SyntheticEvent } from 'react';
import buttonCss from './button.module.css';
import css from './dialog.module.css';
import { names } from './names.ts';
import { elementsOf } from './question.ts';

const asking = new WeakSet<Document>();

type Step = {
  readonly title: string;
  /** Its name, where the title is none. */
  readonly label?: string;
  readonly text: string;
  /** The words of the button that agrees. */
  readonly yes: string;
  /** `warn` where something is lost. */
  readonly tone: 'warn' | 'primary';
};

/** Asks in the given window before something is deleted. */
export function confirmDeletion(text: string, page?: Document): Promise<boolean> {
  const words = { title: 'Are you sure you want to delete?', label: 'Confirm deletion', yes: 'Yes, delete' };
  return confirmStep({ ...words, text: text.replace(/…+$/, ''), tone: 'warn' }, page);
}

/** Asks before a step that can't be taken back. A second question while one stands there is answered with no. */
export function confirmStep(step: Step, page: Document = document): Promise<boolean> {
  if (asking.has(page)) return Promise.resolve(false);
  asking.add(page);
  const asker = whoAsks(page);
  const { dialog, cancel, confirm } = question(page, step);

  return new Promise((resolve) => {
    const settle = (answer: boolean) => {
      if (!dialog.isConnected) return;
      dialog.remove();
      asking.delete(page);
      if (asker?.isConnected) asker.focus();
      resolve(answer);
    };
    cancel.addEventListener('click', () => settle(false));
    confirm.addEventListener('click', () => settle(true));
    dialog.addEventListener('close', () => settle(false));
    dialog.addEventListener('cancel', (event) => {
      event.preventDefault();
      settle(false);
    });
    dialog.addEventListener('keydown', (event) => event.stopPropagation()); // neither the dialog beneath nor a shortcut hears it
    page.body.append(dialog);
    try {
      dialog.showModal();
      cancel.focus();
    } catch {
      settle(false);
    }
  });
}

/** The focused control. An entry of a menu is gone by the answer: the button that opened the menu stands for it. */
function whoAsks(page: Document): HTMLElement | null {
  const focused = page.activeElement as HTMLElement | null;
  const opener = focused?.closest('[role="menu"]')?.getAttribute('aria-labelledby');
  return opener ? page.getElementById(opener) : focused;
}

function question(page: Document, { title, label = title, text, yes, tone }: Step) {
  const make = elementsOf(page);
  const dialog = make('dialog', css.dialog);
  const detail = make('p', css.body, text);
  const actions = make('div', css.actions);
  const cancel = make('button', buttonCss.button, 'Cancel');
  const confirm = make('button', names(buttonCss.button, buttonCss[tone]), yes);
  detail.id = 'deletion-question';
  dialog.setAttribute('role', 'alertdialog');
  dialog.setAttribute('aria-label', label);
  dialog.setAttribute('aria-describedby', detail.id);
  actions.append(cancel, confirm);
  dialog.append(make('h2', css.title, title), detail, actions);
  return { dialog, cancel, confirm };
}

/** For a button's `onClick`: runs the handler only after a yes, asked in the window where the button stands. */
export function withDeleteConfirmation<E extends SyntheticEvent>(handler: (event: E) => void, text: string) {
  return async (event: E): Promise<void> => {
    event.stopPropagation();
    const control: E['currentTarget'] = event.currentTarget;
    if (!(await confirmDeletion(text, control.ownerDocument))) return;
    event.currentTarget = control; // React has emptied it meanwhile
    handler(event);
  };
}

export async function runAfterDeleteConfirmation(action: () => void, text: string, page?: Document): Promise<void> {
  if (await confirmDeletion(text, page)) action();
}
