import type { ControlMenu, MenuAction } from '../model/context-menu.ts';
import { isBounded, numberProblem, numberRangeOf, tidy } from '../model/number-range.ts';
import { setControlValue } from './controls.ts';

/** The small dialogs that a control's menu needs. */
export type Questions = {
  tellAbout(control: Element, title: string, sentence: string): void;
  askForNumber(control: Element, title: string, value: string, take: (answer: string) => string | undefined): void;
};

/** The menu of a slider or a number field. */
export function numberMenu(control: HTMLInputElement, label: string, questions: Questions): ControlMenu {
  const range = numberRangeOf(control);
  const { min, max, step } = range;
  const { value } = control;
  const usual = control.dataset.defaultValue;
  const [less, more] = [tidy(Number(value) - step), tidy(Number(value) + step)];

  const set = (next: number): string | undefined => {
    const problem = numberProblem(range, next);
    if (!problem) setControlValue(control, String(next));
    return problem;
  };
  const setting = (words: string, next: number): MenuAction => ({
    label: words,
    onSelect() {
      const problem = set(next);
      if (problem) questions.tellAbout(control, label, problem);
    },
  });
  const ask = () =>
    questions.askForNumber(control, isBounded(range) ? `${label} (${min} to ${max})` : label, value, (answer) =>
      answer.trim() ? set(Number(answer)) : undefined,
    );
  const copy = async () => {
    try {
      await (control.ownerDocument.defaultView ?? window).navigator.clipboard.writeText(value);
    } catch {
      questions.tellAbout(control, label, `Clipboard unavailable. Current value: ${value}`);
    }
  };

  const actions = [
    { label: `Set ${label} value…`, onSelect: ask },
    step !== 0 && less >= min && setting(`Decrease by ${step}`, less),
    step !== 0 && more <= max && setting(`Increase by ${step}`, more),
    { label: 'Copy value', onSelect: () => void copy() },
    Number.isFinite(min) && setting(`Set to minimum (${min})`, min),
    !numberProblem(range, max) && setting(`Set to maximum (${max})`, max),
    usual !== undefined && setting(`Reset to default (${usual})`, Number(usual)),
  ].filter((action) => action !== false);
  return { label, detail: `Current: ${value}${isBounded(range) ? ` / range ${min}–${max}` : ''}`, actions };
}
