import { GripVertical } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';
import { clamp } from '../../../shared/clamp.ts';
import { holdPointer } from '../../kit/hold-pointer.ts';
import { Icon } from '../../kit/index.ts';
import type { Shell } from '../../shell/shell.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import type { AudioChannel } from '../model/channel.ts';
import { selectedTracks } from '../model/mixer-state.ts';
import { selectAudioChannel } from '../operations/channels.ts';
import { moveTracks, type Side, selectTracks } from '../operations/selection.ts';
import css from './mixer-strip.module.css';

/** Pixels from one strip to the next. */
export const STRIP_PITCH = 108;
/** So far the pointer goes before anything moves. */
const SLACK = 5;
/** So near to an edge, the row scrolls. */
const EDGE = 36;
const FASTEST = 20;

function movingWith({ state }: Shell, id: string): readonly string[] {
  const selected = selectedTracks(state.mixer);
  return selected.includes(id) ? selected : [id];
}

/** Gives what ends the drag without a move. The row's `--drop` is where the strips would land. */
function dragStrips(shell: Shell, id: string, row: HTMLElement, press: PointerEvent<HTMLElement>): () => void {
  const moving = movingWith(shell, id);
  let pointer: { readonly x: number; readonly y: number } | undefined;
  let target: { readonly id: string; readonly side: Side } | undefined;
  let frame = 0;

  function aim(): void {
    if (!pointer) return;
    const { left, right, top, bottom } = row.getBoundingClientRect();
    const { channels } = shell.state.mixer;
    const place = (clamp(pointer.x, left + 2, right - 2) - left + row.scrollLeft) / STRIP_PITCH;
    const index = Math.min(Math.floor(place), channels.length - 1);
    const under = pointer.y >= top && pointer.y <= bottom ? channels[index]?.id : undefined;
    const isAfter = place - index >= 0.5;
    target = under && !moving.includes(under) ? { id: under, side: isAfter ? 'after' : 'before' } : undefined;
    row.dataset.dragging = target ? 'onto' : 'nowhere';
    row.style.setProperty('--drop', `${(index + Number(isAfter)) * STRIP_PITCH}px`);
  }

  function scrollAtEdges(): void {
    const { left, right } = row.getBoundingClientRect();
    const speed = (depth: number) => clamp(depth / 2, 0, FASTEST);
    if (pointer) row.scrollLeft += speed(pointer.x - right + EDGE) - speed(left + EDGE - pointer.x);
    aim();
    frame = requestAnimationFrame(scrollAtEdges);
  }

  const forget = () => {
    target = undefined;
  };
  const stop = holdPointer(press.currentTarget, press, {
    givesBackWhenLost: true,
    giveBack: forget,
    move({ clientX: x, clientY: y }) {
      if (!pointer && Math.hypot(x - press.clientX, y - press.clientY) <= SLACK) return;
      if (!pointer) {
        shell.run(selectTracks, moving);
        shell.run(selectAudioChannel, id);
        frame = requestAnimationFrame(scrollAtEdges);
      }
      pointer = { x, y };
      aim();
    },
    end() {
      cancelAnimationFrame(frame);
      delete row.dataset.dragging;
      if (target) shell.run(moveTracks, moving, target.id, target.side);
    },
  });
  return () => {
    forget();
    stop();
  };
}

export function TrackDragHandle({ id, name }: Pick<AudioChannel, 'id' | 'name'>) {
  const shell = useShell();
  const cancel = useRef(() => {});
  useEffect(() => () => cancel.current(), []);

  const grab = (press: PointerEvent<HTMLElement>) => {
    const row = press.currentTarget.closest<HTMLElement>('[data-strip-row]');
    if (press.button !== 0 || !row) return;
    cancel.current();
    cancel.current = dragStrips(shell, id, row, press);
  };

  const step = (press: KeyboardEvent<HTMLElement>) => {
    if (!press.altKey || !['ArrowLeft', 'ArrowRight'].includes(press.key)) return;
    press.preventDefault();
    press.stopPropagation();
    const moving = movingWith(shell, id);
    const order = shell.state.mixer.channels.map((channel) => channel.id);
    const toLeft = press.key === 'ArrowLeft';
    const neighbour = order[toLeft ? order.indexOf(moving[0] ?? id) - 1 : order.indexOf(moving.at(-1) ?? id) + 1];
    if (neighbour) shell.run(moveTracks, moving, neighbour, toLeft ? 'before' : 'after');
  };

  return (
    <button
      type="button"
      className={css.handle}
      data-strip-handle
      aria-label={`Move ${name}`}
      title="Drag left or right to rearrange. Selected tracks move together. Alt+Left/Right also moves tracks."
      onPointerDown={grab}
      onKeyDown={step}
    >
      <Icon of={GripVertical} />
      Move
    </button>
  );
}
