import { ArrowRightToLine, CopyPlus, type LucideIcon, PanelLeftDashed, PanelRightDashed, Scissors } from 'lucide-react';
import { Button, Choice, Icon, NumberField, Row, Tooltip } from '../../../kit/index.ts';
import type { Operation } from '../../../shell/operation.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { SHORTEST_TIMELINE, selectedLayer, snapSteps, timelineExtent } from '../../model/timeline.ts';
import { changeCompositor } from '../../operations/layers.ts';
import {
  duplicateLayerOnTimeline,
  moveLayerToPlayhead,
  resizeTimeline,
  splitLayerAtPlayhead,
  trimLayerToPlayhead,
} from '../../operations/timeline.ts';
import css from './timeline.module.css';

const usualLengths = [30, 60, 90, 120];
const RESIZES = 'What spans the whole timeline goes on doing so. Every other clip stays as it is, as far as it fits';

const tools: readonly (readonly [name: string, icon: LucideIcon, operation: Operation<[id: string]>])[] = [
  ['Split', Scissors, splitLayerAtPlayhead],
  ['Duplicate', CopyPlus, duplicateLayerOnTimeline],
  ['Move to Playhead', ArrowRightToLine, moveLayerToPlayhead],
  ['Trim Start', PanelLeftDashed, (state, moment, id) => trimLayerToPlayhead(state, moment, id, 'start')],
  ['Trim End', PanelRightDashed, (state, moment, id) => trimLayerToPlayhead(state, moment, id, 'end')],
];

export function TimelineSettings() {
  const shell = useShell();
  const length = useSelected((state) => timelineExtent(state.compositor));
  const snap = useSelected((state) => state.compositor.snap);
  return (
    <Row wrap>
      <span className={css.caption}>Duration</span>
      <NumberField
        aria-label="Duration"
        title={RESIZES}
        style={{ width: 64 }}
        min={SHORTEST_TIMELINE}
        step={1}
        value={length}
        onValue={(seconds) => shell.run(resizeTimeline, seconds)}
      />
      <Row gap={0}>
        {usualLengths.map((seconds) => (
          <Button
            key={seconds}
            tone="quiet"
            title={RESIZES}
            style={{ paddingInline: 6 }}
            pressed={seconds === length}
            onClick={() => shell.run(resizeTimeline, seconds)}
          >
            {seconds}s
          </Button>
        ))}
      </Row>
      <span className={css.caption}>Snap</span>
      <Choice
        aria-label="Snap"
        style={{ width: 78 }}
        of={snapSteps.map((step) => [step, `${step}s`] as const)}
        value={snap}
        missing={`${snap}s`}
        onValue={(step) => shell.run(changeCompositor, { snap: step })}
      />
    </Row>
  );
}

export function EditTools() {
  const shell = useShell();
  const isEmpty = useSelected((state) => state.compositor.layers.length === 0);
  return (
    <div role="toolbar" aria-label="Edit the selected layer" className={css.tools}>
      {tools.map(([name, icon, operation]) => (
        <Tooltip key={name} text={name}>
          <Button
            aria-label={name}
            disabled={isEmpty}
            onClick={() => shell.run(operation, selectedLayer(shell.state.compositor).id)}
          >
            <Icon of={icon} />
            <span>{name}</span>
          </Button>
        </Tooltip>
      ))}
    </div>
  );
}
