import { type CSSProperties, type PointerEvent, useRef, useState } from 'react';
import { clamp } from '../../../../shared/clamp.ts';
import type { RemoteCommand } from '../../../../shared/remote-command.ts';
import { wait } from '../../../../shared/waiting.ts';
import { holdPointer } from '../../../kit/hold-pointer.ts';
import css from './thumb-fader.module.css';
import { usePaired } from './use-paired.ts';

const SEND_EVERY_MS = 200;
/** Lights report a level only some time after they have taken it. */
const ECHO_MS = 700;
/** Pixels sideways before a finger means the fader and not the list. */
const INTENT = 8;

type ThumbFaderProps = {
  readonly label: string;
  /** What the computer shows. */
  readonly value: number | undefined;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  readonly reading?: (value: number) => string;
  readonly command: (value: number) => RemoteCommand;
};

const percent = (value: number) => `${Math.round(value * 100)}%`;

/** The fader's own value, from its first move until the computer has answered its last. */
function useOwnValue(command: ThumbFaderProps['command']) {
  const { link } = usePaired();
  const [own, setOwn] = useState<number>();
  const pull = useRef({
    next: undefined as RemoteCommand | undefined,
    isSending: false,
    isHeld: false,
    moves: 0,
  }).current;
  const answered = useRef<Promise<unknown>>(Promise.resolve());

  async function sendAll(): Promise<void> {
    pull.isSending = true;
    while (pull.next) {
      answered.current = link.send(pull.next);
      pull.next = undefined;
      await wait(SEND_EVERY_MS);
    }
    pull.isSending = false;
    await giveBack();
  }

  async function giveBack(): Promise<void> {
    const { moves } = pull;
    await answered.current;
    await wait(ECHO_MS);
    if (moves === pull.moves && !pull.isHeld && !pull.isSending) setOwn(undefined);
  }

  return {
    own,
    move(value: number): void {
      setOwn(value);
      pull.moves += 1;
      pull.next = command(value);
      if (!pull.isSending) void sendAll();
    },
    hold(value: number): void {
      pull.isHeld = true;
      setOwn(value);
    },
    letGo(): void {
      pull.isHeld = false;
      void giveBack();
    },
  };
}

/** Pulled sideways from anywhere on it. A tap, or a finger that scrolls over it, leaves it as it is. */
export function ThumbFader(props: ThumbFaderProps) {
  const { label, value = 0, min = 0, max = 1, step = 0.01, reading = percent, command } = props;
  const { own, move, hold, letGo } = useOwnValue(command);
  const shown = own ?? value;
  const partOf = (level: number) => (clamp(level, min, max) - min) / (max - min);

  function grab(press: PointerEvent<HTMLElement>): void {
    const { currentTarget: fader, clientX, clientY } = press;
    let [from, last]: [number | undefined, number] = [undefined, shown];
    hold(shown);
    holdPointer(fader, press, {
      move({ clientX: x, clientY: y }) {
        if (Math.abs(x - clientX) > Math.max(INTENT, 2 * Math.abs(y - clientY))) from ??= x;
        if (from === undefined || x === from) return;
        const level = shown + ((x - from) / fader.offsetWidth) * (max - min);
        const stepped = clamp(Number((Math.round(level / step) * step).toFixed(4)), min, max);
        if (stepped !== last) move(stepped);
        last = stepped;
      },
      giveBack: () => last !== shown && move(shown),
      end: letGo,
    });
  }

  const place = { '--zero': partOf(0), '--at': partOf(shown) } as CSSProperties;
  return (
    <div className={css.fader} style={place} data-own={own !== undefined} onPointerDown={grab}>
      <span aria-hidden className={css.name}>
        {label}
      </span>
      <span aria-hidden>{reading(shown)}</span>
      {/* For keys and screen readers. A finger would make it jump to where it lands. */}
      <input
        type="range"
        aria-label={label}
        aria-valuetext={reading(shown)}
        min={min}
        max={max}
        step={step}
        value={shown}
        onChange={({ target }) => move(target.valueAsNumber)}
      />
    </div>
  );
}
