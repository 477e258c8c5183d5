// Told by their tags: the elements of a popped-out window are no instances of this window's classes.
export const isInput = (element: Element): element is HTMLInputElement => element.localName === 'input';
export const isListBox = (element: Element): element is HTMLSelectElement => element.localName === 'select';
export const isTextArea = (element: Element): element is HTMLTextAreaElement => element.localName === 'textarea';

export const isDisabled = (control: Element): boolean => control.matches(':disabled, [aria-disabled="true"]');

export const isUsable = (control: Element): boolean =>
  control.isConnected && !isDisabled(control) && !(isInput(control) && control.readOnly);

export const enabledOptions = (list: HTMLSelectElement): readonly HTMLOptionElement[] =>
  [...list.options].filter((option) => !option.matches(':disabled, optgroup:disabled > *'));

export const elementOf = (target: EventTarget | null): HTMLElement | undefined =>
  target && 'closest' in target ? (target as HTMLElement) : undefined;

/** What an operator calls the control. */
export function controlLabel(control: HTMLElement): string {
  const line = (text: string | null | undefined) => text?.replace(/\s+/g, ' ').trim();
  // Its own text only where it must be: that lays the page out, and a fader asks for names with every step.
  const named = line(control.getAttribute('aria-label')) || line(labelWords(control));
  // biome-ignore lint/performance/useDomNodeTextContent: it parts the lines of a row, and leaves out what is hidden
  return named || line(control.innerText) || line(control.title) || 'Control';
}

function labelWords(control: HTMLElement): string | undefined {
  const label = isInput(control) || isListBox(control) || isTextArea(control) ? control.labels?.[0] : undefined;
  if (!label) return undefined;
  const copy = label.ownerDocument.importNode(label, true);
  for (const inner of copy.querySelectorAll('input, select, textarea, button, output, [aria-hidden]')) inner.remove();
  return copy.textContent;
}

/** Changes the control as a hand would: its view hears of it. */
export function setControlValue(control: HTMLInputElement | HTMLSelectElement, value: string): void {
  if (!isUsable(control)) return;
  // React watches the element's own `value`, and takes what is set there for its own doing.
  Reflect.set(Object.getPrototypeOf(control), 'value', value, control);
  control.dispatchEvent(new Event(isListBox(control) ? 'change' : 'input', { bubbles: true }));
}

const CONTROLS = `input, select, textarea, button, a[href], summary, [contenteditable]:not([contenteditable="false"]),
  [role="button"], [data-midi-continuous="true"]`;

export const controlAround = (element: Element): HTMLElement | undefined =>
  element.closest<HTMLElement>(CONTROLS) ?? element.closest('label')?.control ?? undefined;

const SET_BY_HAND = ['range', 'number', 'checkbox', 'radio', 'button', 'submit', 'reset'];

/** Words and links keep the browser's menu, with Paste and Copy. */
export function hasNativeMenu(control: HTMLElement): boolean {
  if (isInput(control)) return !SET_BY_HAND.includes(control.type);
  return control.isContentEditable || control.matches('textarea, a');
}

/** What lies under the pointer. A disabled control lets the pointer through to what holds it. */
export function elementAt({ target, clientX, clientY }: Pick<MouseEvent, 'target' | 'clientX' | 'clientY'>) {
  const holder = elementOf(target);
  const lies = (control: Element) => {
    const { left, right, top, bottom } = control.getBoundingClientRect();
    return clientX > left && clientX < right && clientY > top && clientY < bottom;
  };
  return [...(holder?.querySelectorAll<HTMLElement>(':disabled') ?? [])].findLast(lies) ?? holder;
}

/** The popped-out windows in which a controller finds the controls that it was taught. */
export const midiControlDocuments = new Set<Document>();
