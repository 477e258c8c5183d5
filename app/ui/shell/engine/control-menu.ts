import type { ControlMenu, MenuAction } from '../model/context-menu.ts';
import {
  controlAround,
  controlLabel,
  enabledOptions,
  hasNativeMenu,
  isDisabled,
  isInput,
  isListBox,
  isTextArea,
  isUsable,
  setControlValue,
} from './controls.ts';
import { numberMenu, type Questions } from './number-menu.ts';

const MOST_OPTIONS = 12;
const MOST_BUTTONS = 16;
const MOST_FIELDS = 6;

/** The menu of the control at the element, made from the control as it stands now. */
export function buildControlMenu(element: Element, questions: Questions): ControlMenu | undefined {
  const control = controlAround(element);
  if (!control) return undefined;
  const label = controlLabel(control);
  if (control.dataset.midiContinuous === 'true') return { label, actions: [] };
  if (hasNativeMenu(control)) return { label, native: true, actions: [] };
  if (!isUsable(control)) return unavailableMenu(control, label, questions);
  if (isInput(control) && ['range', 'number'].includes(control.type)) return numberMenu(control, label, questions);
  if (isInput(control) && ['checkbox', 'radio'].includes(control.type)) return choiceMenu(control, label);
  if (isListBox(control)) return optionMenu(control, label);
  if (control.localName !== 'summary') return groupMenu(control, label);
  return {
    label,
    actions: [pressing(control, `${control.closest('details')?.open ? 'Collapse' : 'Expand'} ${label}`)],
  };
}

const pressing = (control: HTMLElement, label: string): MenuAction => ({
  label,
  disabled: isDisabled(control),
  asksItself: true,
  onSelect: () => isUsable(control) && control.click(),
});

function unavailableMenu(control: HTMLElement, label: string, questions: Questions): ControlMenu {
  const why =
    control.title || `${label} is currently unavailable. Complete the prerequisites shown beside this control.`;
  return {
    label,
    detail: 'Unavailable / mapping can be prepared; input applies only when enabled',
    actions: [{ label: 'Why is this control unavailable?', onSelect: () => questions.tellAbout(control, label, why) }],
  };
}

function choiceMenu(control: HTMLInputElement, label: string): ControlMenu {
  const toggle = control.checked ? 'Uncheck' : 'Check';
  return {
    label,
    detail: control.checked ? 'Checked' : 'Unchecked',
    actions: [pressing(control, `${control.type === 'radio' ? 'Select' : toggle} ${label}`)],
  };
}

function optionMenu(list: HTMLSelectElement, label: string): ControlMenu {
  const options = enabledOptions(list);
  const choosing = ({ selected, text, value }: HTMLOptionElement): MenuAction => ({
    label: selected ? `✓ ${text}` : text,
    asksItself: true,
    onSelect: () => setControlValue(list, value),
  });
  const openList = () => {
    list.focus();
    try {
      list.showPicker();
    } catch {
      list.click();
    }
  };
  return {
    label,
    detail: `Selected: ${list.selectedOptions[0]?.text ?? 'none'}`,
    actions:
      options.length > MOST_OPTIONS ? [{ label: `Choose ${label}…`, onSelect: openList }] : options.map(choosing),
  };
}

function groupMenu(control: HTMLElement, label: string): ControlMenu {
  const group = control.closest('nav, [data-context-actions]');
  const inside = (kinds: string) =>
    [...(group?.querySelectorAll<HTMLElement>(kinds) ?? [])].filter((one) =>
      one.checkVisibility({ visibilityProperty: true }),
    );
  const buttons = group ? inside('button, [role="button"]').slice(0, MOST_BUTTONS) : [control];
  const title = group?.getAttribute('aria-label') || label;
  if (group?.localName === 'nav') {
    const actions = buttons.map((button) => pressing(button, `Open ${controlLabel(button)}`));
    return { label: title, detail: 'Choose a workspace view', actions };
  }
  const fields = inside('input:not([type="file"]), select, textarea').filter((field) => !isDisabled(field));
  return {
    label: title,
    detail: 'Actions for this control and its settings',
    actions: [...buttons.map((one) => pressing(one, controlLabel(one))), ...fields.slice(0, MOST_FIELDS).map(editing)],
  };
}

const editing = (field: HTMLElement): MenuAction => ({
  label: `Edit ${controlLabel(field)}…`,
  onSelect() {
    field.focus();
    // Does nothing to a control without words.
    if (isInput(field) || isTextArea(field)) field.select();
  },
});
