import { Settings2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, CheckBox, Column, Icon, NumberField, Popover, Row } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import type { DockKey } from '../model/monitor-dock.ts';
import { DockHandles } from './dock-handles.tsx';
import css from './monitor-dock.module.css';
import { useDockSize } from './use-dock-size.ts';

const usualLabel = 'Preview and Program monitors';

type MonitorDockProps = {
  /** Stand above the monitors, at the left. */
  readonly tools?: ReactNode;
  readonly children: ReactNode;
  /** Beside the controls, at a size of its own; else it flows with the page. */
  readonly pinned: boolean;
  readonly onPinChange: (pinned: boolean) => void;
  /** Stays, but out of sight. */
  readonly hidden?: boolean;
  readonly label?: string;
  /** Where its size is kept on this computer. */
  readonly storageKey?: DockKey;
  readonly minimumHeight?: number;
};

export function MonitorDock({
  tools,
  children,
  pinned,
  onPinChange,
  hidden = false,
  label = usualLabel,
  storageKey = 'corvellan-monitor-dock-size-v1',
  minimumHeight = 200,
}: MonitorDockProps) {
  const [size, resize] = useDockSize(storageKey, minimumHeight);
  return (
    <aside
      aria-label={label}
      hidden={hidden}
      className={names(css.dock, pinned && css.pinned)}
      style={pinned ? size : undefined}
    >
      <Row>
        {label !== usualLabel && <h2 className={css.label}>{label}</h2>}
        {tools}
        <Popover
          title="Monitors"
          button={
            <Button tone="quiet" icon aria-label="Monitor size" title="Monitor size">
              <Icon of={Settings2} />
            </Button>
          }
        >
          <Column gap={12}>
            <CheckBox
              label="Pin monitors"
              checked={pinned}
              onChange={({ currentTarget }) => onPinChange(currentTarget.checked)}
            />
            <Row>
              <NumberField
                label="Width"
                min={280}
                step={10}
                value={size.width}
                onValue={(width) => resize({ ...size, width })}
              />
              <NumberField
                label="Height"
                min={160}
                step={10}
                value={size.height}
                onValue={(height) => resize({ ...size, height })}
              />
            </Row>
          </Column>
        </Popover>
      </Row>
      {children}
      {pinned && <DockHandles size={size} onSize={resize} />}
    </aside>
  );
}
