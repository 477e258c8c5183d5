import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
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

const arrows: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
};

type Drag = { readonly pointer: number; readonly x: number; readonly y: number; readonly size: MonitorDockSize };

type DockHandlesProps = { readonly size: MonitorDockSize; readonly onSize: (size: MonitorDockSize) => void };

/** Eight places to pull the dock by. The arrow keys do the same on a focused one, and Escape takes a pull back. */
export function DockHandles({ size, onSize }: DockHandlesProps) {
  const drag = useRef<Drag>(undefined);

  const cancel = () => {
    if (drag.current) onSize(drag.current.size);
    drag.current = undefined;
  };

  const start = (event: PointerEvent<HTMLButtonElement>) => {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { pointer: event.pointerId, x: event.clientX, y: event.clientY, size };
  };

  const move = (event: PointerEvent, edge: DockEdge) => {
    const from = drag.current;
    if (from?.pointer !== event.pointerId) return;
    onSize(pulled(from.size, edge, event.clientX - from.x, event.clientY - from.y));
  };

  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') return cancel();
    const arrow = arrows[event.key];
    if (!arrow) return;
    event.preventDefault();
    const step = event.shiftKey ? 40 : 10;
    onSize({ width: size.width + arrow[0] * step, height: size.height + arrow[1] * step });
  };

  return monitorDockResizeEdges.map((edge) => (
    <button
      key={edge}
      type="button"
      className={css.handle}
      data-edge={edge}
      aria-label={`Resize monitors ${directions[edge]}`}
      title={`Resize monitors ${directions[edge]}`}
      onPointerDown={start}
      onPointerMove={(event) => move(event, edge)}
      onPointerUp={() => {
        drag.current = undefined;
      }}
      onPointerCancel={cancel}
      onLostPointerCapture={cancel}
      onKeyDown={press}
    />
  ));
}
