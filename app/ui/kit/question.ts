import buttonCss from './button.module.css';
import css from './dialog.module.css';
import fieldCss from './field.module.css';
import { names } from './names.ts';

/** Makes the elements of a question that is asked outside React, in the given window. */
export const elementsOf =
  (page: Document) =>
  <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string | undefined, words = '') =>
    Object.assign(page.createElement(tag), { className: className ?? '', textContent: words });

/** Where a popup about the element goes: into the dialog or popover around it, which a press beside it would close. */
export const popupPlaceOf = (element: Element): HTMLElement =>
  element.closest<HTMLElement>('dialog, [role="dialog"]') ?? element.ownerDocument.body;

/** Unlike the browser's own boxes, it holds nothing up: monitors, clocks and outputs go on behind it. */
function show(about: Element, title: string, parts: readonly HTMLElement[]): HTMLDialogElement {
  const make = elementsOf(about.ownerDocument);
  const dialog = make('dialog', css.dialog);
  dialog.setAttribute('aria-label', title);
  dialog.append(make('h2', css.title, title), ...parts);
  dialog.addEventListener('close', () => dialog.remove());
  dialog.addEventListener('keydown', (event) => event.stopPropagation());
  popupPlaceOf(about).append(dialog);
  dialog.showModal();
  return dialog;
}

/** One sentence about a control. */
export function tellAbout(control: Element, title: string, sentence: string): void {
  const make = elementsOf(control.ownerDocument);
  const close = make('button', buttonCss.button, 'Close');
  const actions = make('div', css.actions);
  actions.append(close);
  const dialog = show(control, title, [make('p', css.body, sentence), actions]);
  close.addEventListener('click', () => dialog.close());
}

/** Asks for a control's number. `take` may answer with what is wrong with it: the question then stays. */
export function askForNumber(
  control: Element,
  title: string,
  value: string,
  take: (answer: string) => string | undefined,
): void {
  const make = elementsOf(control.ownerDocument);
  const field = Object.assign(make('input', fieldCss.control), { value, inputMode: 'decimal', ariaLabel: title });
  const problem = Object.assign(make('p', css.problem), { role: 'alert' });
  const cancel = make('button', buttonCss.button, 'Cancel');
  const set = make('button', names(buttonCss.button, buttonCss.primary), 'Set');
  const actions = make('div', css.actions);
  actions.append(cancel, set);
  const dialog = show(control, title, [field, problem, actions]);
  field.select();

  const answer = () => {
    problem.textContent = take(field.value) ?? '';
    if (!problem.textContent) dialog.close();
  };
  cancel.addEventListener('click', () => dialog.close());
  set.addEventListener('click', answer);
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    answer();
  });
}
