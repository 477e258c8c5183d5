/*
 * Turns a press on an edge of a panel into a function from pointer travel to a new placing. The
 * panel is measured here; the function goes up through `onPull`, and whoever receives it supplies
 * the travel.
 */
import type { PointerEvent } from 'react';
import { type PanelEdge, type Placing, panelEdges, resizedBy } from '../model/placement.ts';
import css from './panel-resize-handles.module.css';
import { useContextMenu } from './use-context-menu.ts';

type PanelResizeHandlesProps = {
  readonly label: string;
  readonly onPull: (press: PointerEvent<HTMLElement>, placingAt: (dx: number, dy: number) => Placing) => void;
  readonly onReset: () => void;
};

/** Eight places to pull the enclosing panel by. A double click gives it the size that the workspace meant. */
export function PanelResizeHandles({ label, onPull, onReset }: PanelResizeHandlesProps) {
  const pull = (press: PointerEvent<HTMLElement>, edge: PanelEdge) => {
    // Measured once, at the press, so `dx` and `dy` count from the size at the start and not from
    // the size reached so far.
    const size = press.currentTarget.closest('[data-panel]')?.getBoundingClientRect();
    // The main button alone pulls, which leaves the right one to the menu. Without an enclosing
    // `data-panel` nothing happens.
    if (size && press.button === 0) onPull(press, (dx, dy) => resizedBy(size, edge, dx, dy));
  };
  const openMenu = useContextMenu();
  return panelEdges.map((edge) => (
    <button
      key={edge}
      type="button"
      tabIndex={-1}
      className={css.handle}
      data-edge={edge}
      aria-label={`Resize ${label} from ${edge}`}
      onPointerDown={(press) => pull(press, edge)}
      onDoubleClick={onReset}
      onContextMenu={(click) => openMenu(click, label, [{ label: 'Usual size', onSelect: onReset }])}
    />
  ));
}
