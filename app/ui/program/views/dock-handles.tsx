import type { KeyboardEvent, PointerEvent } from 'react';
import { arrowKeys } from '../../../shared/arrow-keys.ts';
import { holdPointer } from '../../kit/hold-pointer.ts';
import { type DockEdge, type MonitorDockSize, monitorDockResizeEdges, pulled } from '../model/monitor-dock.ts';
import css from './monitor-dock.module.css';

const directions: Readonly<Record<DockEdge, string>> = {
  n: 'from top',
  ne: 'from top right',
  e: 'from right',
  se: 'from bottom right',
  s: 'from bottom',
  sw: 'from bottom left',
  w: 'from left',
  nw: 'from top left',
};

type DockHandlesProps = { readonly size: MonitorDockSize; readonly onSize: (size: MonitorDockSize) => void };

/** Eight places to pull the dock by. The arrow keys do the same on a focused one, and Escape takes a pull back. */
export function DockHandles({ size, onSize }: DockHandlesProps) {
  const pull = (from: PointerEvent<HTMLElement>, edge: DockEdge) => {
    if (from.button !== 0) return;
    holdPointer(from.currentTarget, from, {
      move: (now) => onSize(pulled(size, edge, now.clientX - from.clientX, now.clientY - from.clientY)),
      giveBack: () => onSize(size),
      givesBackWhenLost: true,
    });
  };

  const press = (event: KeyboardEvent) => {
    const arrow = arrowKeys[event.key];
    if (!arrow) return;
    event.preventDefault();
    const step = event.shiftKey ? 40 : 10;
    onSize({ width: size.width + arrow.x * step, height: size.height + arrow.y * step });
  };

  return monitorDockResizeEdges.map((edge) => (
    <button
      key={edge}
      type="button"
      className={css.handle}
      data-edge={edge}
      aria-label={`Resize monitors ${directions[edge]}`}
      title={`Resize monitors ${directions[edge]}`}
      onPointerDown={(from) => pull(from, edge)}
      onKeyDown={press}
    />
  ));
}
