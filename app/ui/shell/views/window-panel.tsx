import { Minus, Plus, X } from 'lucide-react';
import type { ComponentProps, PointerEvent } from 'react';
import { holdPointer } from '../../kit/hold-pointer.ts';
import { Button, Icon, Panel, Row } from '../../kit/index.ts';
import { arePanelsFloating } from '../model/panels.ts';
import { movedTo, type Placing, unplaced } from '../model/placement.ts';
import { hidePanel, placePanel, raisePanel, toggleMinimizedPanel } from '../operations/panels.ts';
import { PanelResizeHandles } from './panel-resize-handles.tsx';
import { dockedStyle, floatingStyle, type StartPlace } from './panel-style.ts';
import { useWhileWriting } from './use-keyboard.ts';
import { useRun, useSelected, useShell } from './use-shell.ts';

type WindowPanelProps = Omit<ComponentProps<typeof Panel>, 'id' | 'folded' | 'edges' | 'onGrab'> & {
  /** One of `workspacePanels`. */
  readonly id: string;
  /** What its window controls call it. */
  readonly label: string;
  /** For one that is shown in the Compositor. */
  readonly floatsAt?: StartPlace;
};

/**
 * A panel of a workspace that the operator can resize, minimise and put away, and in the Compositor float. Its
 * neighbours make room where it stands in a flex row or column, or in an `auto` track of a grid.
 */
export function WindowPanel({ id, label, floatsAt, tools, style, ...panel }: WindowPanelProps) {
  const shell = useShell();
  const isHidden = useSelected(({ workspace }) => workspace.hiddenWindows.includes(id));
  const hidden = useWhileWriting(id, isHidden);
  const minimized = useSelected(({ workspace }) => workspace.minimizedWindows.includes(id));
  const floats = useSelected(({ workspace }) => arePanelsFloating(workspace));
  const placement = useSelected(({ workspace }) => workspace.panelLayout.find((one) => one.id === id));
  if (hidden) return null;

  /** `placingAt` says where the panel is once the pointer has come that far. Escape puts it back. */
  const pull = (press: PointerEvent<HTMLElement>, placingAt: (dx: number, dy: number) => Placing) => {
    press.preventDefault();
    press.stopPropagation();
    holdPointer(press.currentTarget, press, {
      move: (now) => shell.run(placePanel, id, placingAt(now.clientX - press.clientX, now.clientY - press.clientY)),
      giveBack: () => shell.run(placePanel, id, placement ?? unplaced),
    });
  };

  const dragFloatingPanel = (press: PointerEvent<HTMLElement>) => {
    const { currentTarget: heading, target } = press;
    // A popup of the heading is its child only to React.
    if (!(target instanceof Element && heading.contains(target))) return;
    if (press.button !== 0 || target.closest('button, input, select, textarea, label, a, [role="group"]')) return;
    const { left, top } = (heading.parentElement ?? heading).getBoundingClientRect();
    const page = { width: window.innerWidth, height: window.innerHeight };
    shell.run(raisePanel, id);
    pull(press, (dx, dy) => movedTo(left + dx, top + dy, page));
  };

  return (
    <Panel
      {...panel}
      data-panel={id}
      data-minimized={minimized || undefined}
      folded={minimized}
      style={{
        ...style,
        ...(floats ? floatingStyle(floatsAt, placement, minimized) : dockedStyle(placement, minimized)),
      }}
      onGrab={floats ? dragFloatingPanel : undefined}
      tools={
        <>
          {tools}
          <PanelWindowControls id={id} label={label} minimized={minimized} />
        </>
      }
      edges={
        !minimized && (
          <PanelResizeHandles
            label={label}
            onPull={pull}
            onReset={() => shell.run(placePanel, id, { width: '', height: '' })}
          />
        )
      }
    />
  );
}

type PanelWindowControlsProps = { readonly id: string; readonly label: string; readonly minimized: boolean };

export function PanelWindowControls({ id, label, minimized }: PanelWindowControlsProps) {
  const verb = minimized ? 'Expand' : 'Minimize';
  const hide = useRun(hidePanel, id);
  return (
    <Row gap={0} role="group" aria-label={`${label} window controls`} style={{ flex: 'none' }}>
      <Button icon tone="quiet" title={verb} aria-label={`${verb} ${label}`} onClick={useRun(toggleMinimizedPanel, id)}>
        <Icon of={minimized ? Plus : Minus} />
      </Button>
      <Button
        icon
        tone="quiet"
        title="Hide"
        aria-label={`Hide ${label}`}
        onClick={({ currentTarget }) => {
          // Whoever wrote in the panel is done with it.
          currentTarget.blur();
          hide();
        }}
      >
        <Icon of={X} />
      </Button>
    </Row>
  );
}
