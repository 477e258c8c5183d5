import { Minus, Plus, X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Button, Icon, Panel, Row } from '../../kit/index.ts';
import { hidePanel, toggleMinimizedPanel } from '../operations/panels.ts';
import { useRun, useSelected } from '../use-shell.ts';

type WindowPanelProps = Omit<ComponentProps<typeof Panel>, 'id'> & {
  /** One of `workspacePanels`. */
  readonly id: string;
  /** What its window controls call it. */
  readonly label: string;
};

/** A panel of a workspace that the operator can minimise and put away. */
export function WindowPanel({ id, label, tools, children, ...panel }: WindowPanelProps) {
  const hidden = useSelected((state) => state.workspace.hiddenWindows.includes(id));
  const minimized = useSelected((state) => state.workspace.minimizedWindows.includes(id));
  const hide = useRun(hidePanel, id);
  const toggle = useRun(toggleMinimizedPanel, id);
  if (hidden) return null;
  const verb = minimized ? 'Expand' : 'Minimize';
  const controls = (
    <Row gap={0} role="group" aria-label={`${label} window controls`}>
      <Button icon tone="quiet" title={verb} aria-label={`${verb} ${label}`} onClick={toggle}>
        <Icon of={minimized ? Plus : Minus} />
      </Button>
      <Button icon tone="quiet" title="Hide" aria-label={`Hide ${label}`} onClick={hide}>
        <Icon of={X} />
      </Button>
    </Row>
  );
  return (
    <Panel
      {...panel}
      data-panel={id}
      data-minimized={minimized || undefined}
      tools={
        <>
          {tools}
          {controls}
        </>
      }
    >
      {!minimized && children}
    </Panel>
  );
}
