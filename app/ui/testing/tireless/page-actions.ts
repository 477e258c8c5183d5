/*
 * Turns the page as it stands into actions for the operator: presses, clicks, keys, tabs, writing,
 * and what comes from pads, cables, snapshots, the phone and guests. Each call reads the controls
 * in reach once, and its actions share that list, so it has to be called anew when the page has
 * changed. An action makes its choices while it is prepared and touches the page only in the
 * function it returns. What was under the hand, and letters that went astray, are left on the page
 * object.
 */
import { defaultKeyShortcuts } from '../../control/model/default-keys.ts';
import { controlLabel, isInput, isTextArea } from '../../shell/engine/controls.ts';
import { globalSnapshotsPanel } from '../../shell/engine/global-snapshots-panel.ts';
import { workspaceIds } from '../../shell/model/workspace.ts';
import { canBePressed, controlName, controlsIn, POPUPS, press, wordsAround } from '../hand.ts';
import type { Action } from './operator.ts';
import type { Page } from './page.ts';
import { guests, phone } from './visitors.ts';

/** Where they aren't typed, its letters clear the screen, fade to black, hide the stream's words and play a song. */
const WORD = 'cbs jl';
const WRITTEN = ['text', 'search', 'url', 'email', 'password', 'tel'];
/**
 * The key itself stands last, after what is held with it, which is how `pressKey` takes a name
 * apart.
 */
const keys = [...defaultKeyShortcuts.map(({ name }) => name), 'Escape', 'Ctrl+z', 'Ctrl+Shift+Z'];

/** They leave the page. */
const beyond = /^(Sign out|Pop Out)$/;

type Reached = { readonly control: HTMLElement; readonly name: string; readonly place: string };

/** What is open asks first, and hides all others. Those of one name go by their order. */
function controlsInReach(): readonly Reached[] {
  // Of several visible popups the last in document order counts.
  const asking = [...document.querySelectorAll<HTMLElement>(POPUPS)].filter((one) => one.checkVisibility()).at(-1);
  const times = new Map<string, number>();
  return controlsIn(asking ?? document).flatMap((control) => {
    const whole = controlName(control);
    if (!canBePressed(control) || beyond.test(whole)) return [];
    // “mixer: Mute” gives the panel “mixer” and the label “Mute”. A name without such a beginning
    // belongs to the frame and stays whole. A second control with the same whole name becomes
    // “Mute (2)”; those that can't be pressed were left out before and take no number.
    const [, panel = 'the frame', label = whole] = /^([\w-]+): (.+)$/.exec(whole) ?? [];
    const time = (times.get(whole) ?? 0) + 1;
    times.set(whole, time);
    return { control, name: time > 1 ? `${label} (${time})` : label, place: asking ? 'what is open' : panel };
  });
}

const byName = ({ name }: { readonly name: string }) => name;
/**
 * For choices across all places, where two panels may have the same label. Within one panel the
 * short name is enough.
 */
const byWholeName = ({ place, name }: Reached) => `${place}: ${name}`;

type Field = HTMLInputElement | HTMLTextAreaElement;
const isWrittenIn = (control: HTMLElement): control is Field =>
  !control.matches('[readonly]') && (isTextArea(control) || (isInput(control) && WRITTEN.includes(control.type)));

const tick = () => new Promise((done) => setTimeout(done));

/** Whoever has the caret may take it; otherwise a letter is written there, as from a keyboard. */
function pressKey(name: string): void {
  // “Ctrl+Shift+Z” becomes the key “Z” with “Shift” and “Ctrl” held.
  const [key = '', ...held] = name.split('+').reverse();
  const press = {
    key: key === 'Space' ? ' ' : key,
    code: /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : /^\d$/.test(key) ? `Digit${key}` : key,
    ...{ shiftKey: held.includes('Shift'), altKey: held.includes('Option'), ctrlKey: held.includes('Ctrl') },
    ...{ bubbles: true, cancelable: true },
  };
  const target = document.activeElement ?? document.body;
  // False when a listener prevented the default. A keydown made by a script writes nothing by
  // itself, so the letter is inserted separately, and only for a single character with nothing
  // held.
  const isFree = target.dispatchEvent(new KeyboardEvent('keydown', press));
  if (isFree && press.key.length === 1 && held.length === 0) document.execCommand('insertText', false, press.key);
  target.dispatchEvent(new KeyboardEvent('keyup', press));
}

/** Writes half of the word, and goes on after something else has happened. */
async function write({ writing }: Page, field: Field, meanwhile: () => unknown): Promise<void> {
  // Read before anything happens: if the field is drawn anew as another element, a letter that
  // reaches one of the same name is no stray.
  const name = controlName(field);
  const listening = new AbortController();
  const hear = ({ target }: Event) => {
    const reached = target instanceof HTMLElement ? controlName(target) : '';
    if (target !== field && reached !== name) writing.strays.push(`A letter for “${name}” reached “${reached}”`);
  };
  // Listens while the event is on its way down, so a listener on the field can't keep it from
  // being heard.
  document.addEventListener('beforeinput', hear, { capture: true, signal: listening.signal });
  const type = async (letters: string) => {
    for (const letter of letters) {
      pressKey(letter === ' ' ? 'Space' : letter);
      await tick();
    }
  };
  // What has just opened takes the caret with its first picture, which is seen before anybody writes.
  await new Promise(requestAnimationFrame);
  // An event made by a script doesn't move the caret, so `focus` has to follow.
  field.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  field.focus();
  writing.field = field;
  // “cbs” comes first and “ jl” after the interruption. The field isn't focused again in between,
  // so if the caret was taken away, the rest goes wherever it is now, and `hear` notes that.
  await type(WORD.slice(0, 3));
  await meanwhile();
  await tick();
  await type(WORD.slice(3));
  writing.field = undefined;
  listening.abort();
}

/** The second click hits whatever lies there by then. */
async function doubleClick(control: HTMLElement): Promise<void> {
  // Has to come before measuring: scrolling moves the control, and `elementFromPoint` finds
  // nothing outside the visible part of the page.
  control.scrollIntoView({ block: 'nearest' });
  const { left, top, width, height } = control.getBoundingClientRect();
  const [clientX, clientY] = [left + width / 2, top + height / 2];
  for (const detail of [1, 2]) {
    const hit = detail === 1 ? control : document.elementFromPoint(clientX, clientY);
    for (const type of ['mousedown', 'click']) {
      hit?.dispatchEvent(new MouseEvent(type, { detail, clientX, clientY, bubbles: true, cancelable: true }));
    }
    // Lets a frame begin, so that what the first click changed can lie under the second.
    await new Promise(requestAnimationFrame);
  }
}

/** Around the frame's own buttons stands the whole console. */
const wordsNear = (control: HTMLElement): string =>
  control.closest(`[data-panel], ${POPUPS}`) ? wordsAround(control) : controlLabel(control);

/** All that anybody can do with the console now. */
export function pageActions(page: Page): readonly Action[] {
  const { engines, pads, taught, service } = page;
  const snapshots = engines.get(globalSnapshotsPanel);
  const inReach = controlsInReach();
  const fields = inReach.flatMap((one) => (isWrittenIn(one.control) ? { ...one, control: one.control } : []));

  function underHand<T extends HTMLElement>(
    control: T,
    does: (control: T) => unknown,
    wordsOf = wordsAround,
  ): () => unknown {
    // Undefined for a control that stands in no strip.
    const strip = control.closest<HTMLElement>('[data-audio-track-id]')?.dataset.audioTrackId;
    return () => {
      // Noted before the act, which may remove or rename the control.
      page.underHand = { name: controlName(control), words: wordsOf(control), strip };
      return does(control);
    };
  }

  // One action for each place, so a panel with many buttons isn't drawn more often than one with
  // few.
  const presses = [...new Set(inReach.map(({ place }) => place))].map(
    (panel): Action => ({
      name: `press in ${panel}`,
      prepare(pick) {
        const { control } = pick(
          inReach.filter(({ place }) => place === panel),
          byName,
        );
        return underHand(control, press);
      },
    }),
  );

  // Kept apart from what is done by hand, because `write` picks one of these to happen in the
  // middle of a word.
  const others: readonly Action[] = [
    phone(engines),
    ...guests(engines, service),
    {
      name: 'pad',
      prepare(pick) {
        const command = pick(taught, ({ label }) => label);
        // The place among the taught commands is the number that the pad sends. A button is
        // pressed and let go in one step; for other kinds the value is chosen too, and ends the
        // line.
        const number = taught.indexOf(command);
        if (command.kind === 'button') {
          return () => {
            pads.play(0x90, number, 127);
            pads.play(0x80, number, 0);
          };
        }
        const value = pick([0, 64, 127]);
        return () => pads.play(0xb0, number, value);
      },
    },
    {
      name: 'cable',
      prepare(pick) {
        const device = pick(['desk', 'radio']);
        return () => page.replug(device);
      },
    },
    {
      name: 'snapshot',
      prepare(pick) {
        // Saving takes place 0, so it can be chosen even without any snapshots, and “recall 1” is
        // the first of them.
        const saved = pick([undefined, ...snapshots.state.snapshots], (one, place) =>
          one ? `recall ${place}` : 'save',
        );
        return () => (saved ? snapshots.recall(saved.id) : snapshots.save(''));
      },
    },
  ];

  const byHand: readonly Action[] = [
    {
      name: 'a tab is opened',
      prepare(pick) {
        const id = pick(workspaceIds);
        return () => page.show(id);
      },
    },
    {
      name: 'right click',
      prepare(pick) {
        const { control } = pick(inReach, byWholeName);
        const click = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
        return underHand(control, () => control.dispatchEvent(click));
      },
    },
    {
      name: 'double click',
      prepare: (pick) => underHand(pick(inReach, byWholeName).control, doubleClick, wordsNear),
    },
    {
      name: 'key',
      prepare(pick) {
        const key = pick(keys);
        return () => pressKey(key);
      },
    },
  ];
  const writes: Action = {
    name: 'write',
    prepare(pick) {
      const { control } = pick(fields, byWholeName);
      // The inner action picks with the same `pick`, so its names follow in the same line, as in
      // “write › the frame: Search › cable › radio”. Playing a line again uses up the names in
      // this order, so the order of the picks must stay.
      const meanwhile = pick(others, byName).prepare(pick);
      return underHand(control, (field) => write(page, field, meanwhile));
    },
  };
  // Without a field there would be nothing to pick, and the turn would be lost.
  return [...presses, ...others, ...byHand, ...(fields.length > 0 ? [writes] : [])];
}
