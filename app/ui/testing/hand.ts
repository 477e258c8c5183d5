import { controlLabel, isInput, isListBox, isTextArea, setControlValue } from '../shell/engine/controls.ts';

// What a hand finds on the drawn console.

/** What reaches the audience at a press. Each says so where it stands. */
const onAir: Readonly<Record<string, readonly string[]>> = {
  '': [
    'Take Live',
    'TAKE',
    'Previous live lyric lines',
    'Next live lyric lines',
    'Fade to black',
    'Clear screen',
    'Clean stream: words hidden',
  ],
  'live-playlist': ['Playlist', 'Layer'],
  'live-preview': [
    ...['Lines per scroll', 'Heaven Clouds #', 'Golden Heaven #', 'Motion Library', 'Color #', 'Speed', 'Intensity'],
    ...['Background color grading enabled', 'Background color grading Strength', 'Paste', 'Reset all'],
    'Background color grading Strength value',
  ],
  'live-text': [
    ...['B', 'I', 'AA', 'Align', 'Text size'],
    ...['Song font', 'Song text color', 'Scripture font', 'Scripture text color'],
  ],
  'live-layers': ['Clean stream feed'],
  'library-imports': ['Worship lyrics over camera', 'Bible full screen', 'Pastor lower third', 'Offering announcement'],
};

/** Whether a press on the control of that name may change what the audience sees. */
export const reachesAudience = (name: string): boolean =>
  Object.entries(onAir).some(([panel, labels]) =>
    labels.some((label) => name === (panel ? `${panel}: ${label}` : label)),
  );

const CONTROLS = 'button, input:not([type="file"]), select, textarea, summary';
/** Menus and dialogs are opened, and closed again. */
export const POPUPS = 'dialog, [role="dialog"], [role="alertdialog"], [role="menu"]';
const ROWS = 'li, tr, [role="row"], [role="listitem"]';

/** Letters of a group that may be its heading. */
const HEADING = 80;

export const controlsIn = (place: ParentNode): readonly HTMLElement[] => [
  ...place.querySelectorAll<HTMLElement>(CONTROLS),
];

export const canBePressed = (one: HTMLElement): boolean =>
  one.isConnected && one.checkVisibility() && !one.matches(':disabled, [aria-disabled="true"]');

/** What a hand does to it. */
export function press(control: HTMLElement): void {
  if (isListBox(control)) {
    const other = [...control.options].find(({ disabled, selected }) => !disabled && !selected);
    if (other) setControlValue(control, other.value);
  } else if (isTextArea(control)) {
    Reflect.set(HTMLTextAreaElement.prototype, 'value', `${control.value} x`, control);
    control.dispatchEvent(new Event('input', { bubbles: true }));
  } else if (!isInput(control) || ['checkbox', 'radio', 'button', 'submit'].includes(control.type)) {
    control.click();
  } else if (control.type === 'range' || control.type === 'number') {
    const [at, step] = [control.valueAsNumber || 0, Number(control.step) || 1];
    const isFull = control.max !== '' && at + step > Number(control.max);
    setControlValue(control, String(isFull ? at - step : at + step));
  } else {
    setControlValue(control, control.type === 'color' ? '#123456' : `${control.value}1`);
  }
}

/** On the control, over it, and at the head of the groups that it stands in. */
export function wordsAround(control: HTMLElement): string {
  const words = [controlLabel(control), control.title, control.textContent];
  for (let group = control.parentElement; group && !group.dataset.panel; group = group.parentElement) {
    words.push(group.firstElementChild?.textContent.slice(0, HEADING) ?? '');
  }
  return words.join(' ');
}

/** What an operator calls it, with its panel. The edges and buttons of one panel stand for those of the others. */
export function controlName(control: HTMLElement): string {
  const label = controlLabel(control).replace(/\d+/g, '#');
  const [verb] = /^(Resize|Minimize|Hide|Show) (?=[A-Z])/.exec(label) ?? [];
  const panel = control.closest<HTMLElement>('[data-panel]')?.dataset.panel;
  return verb?.trim() ?? (panel ? `${panel}: ${label}` : label);
}

/** Of a long list two entries stand for all. */
export function isOneOfMany(control: HTMLElement): boolean {
  const isBeyondSecond = (one: Element) =>
    [...(one.parentElement?.children ?? [])].filter(({ className }) => className === one.className).indexOf(one) > 1;
  const row = control.closest(ROWS);
  const siblings = control.parentElement?.childElementCount ?? 0;
  return (row !== null && isBeyondSecond(row)) || (siblings > 16 && isBeyondSecond(control));
}

export function closePopups(): void {
  for (const popup of document.querySelectorAll(POPUPS)) {
    if (popup instanceof HTMLDialogElement && popup.open) popup.close();
    popup.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  }
}
