import { ChevronDown, ChevronUp, Eye, EyeOff } from 'lucide-react';
import { memo } from 'react';
import { controlMappingProps } from '../../../control/model/control-mapping.ts';
import { Button, Icon, Slider } from '../../../kit/index.ts';
import { useInSight } from '../../../kit/use-in-sight.ts';
import type { KeyframeParameter } from '../../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { layerKindLabel } from '../../../program/model/layer-kinds.ts';
import { updateCompositeLayer } from '../../../program/operations/composition.ts';
import { useContextMenu } from '../../../shell/views/use-context-menu.ts';
import { useRun, useShell } from '../../../shell/views/use-shell.ts';
import {
  quickEditLayer,
  selectCompositeLayer,
  stepCompositeLayerOrder,
  toggleCompositeLayer,
} from '../../operations/layers.ts';
import { Clip } from './clip.tsx';
import { openTimelineLayerMenu } from './layer-menu.ts';
import css from './timeline.module.css';
import type { TimelineDrags } from './use-timeline-drags.ts';

export type TrackProps = {
  readonly layer: CompositeLayer;
  readonly selected: boolean;
  /** Its keyframes stand out. */
  readonly parameter: KeyframeParameter | undefined;
  readonly dragged: boolean;
  readonly drags: TimelineDrags;
};

export const Track = memo(function Track(props: TrackProps) {
  const { layer, selected } = props;
  const { id, name, enabled } = layer;
  const shell = useShell();
  const openMenu = useContextMenu();
  const row = useInSight<HTMLLIElement>(selected);
  const visibility = `${enabled ? 'Hide' : 'Show'} ${name}`;
  return (
    <li
      ref={row}
      aria-label={name}
      aria-current={selected}
      className={css.track}
      data-hidden={!enabled || undefined}
      onContextMenu={(event) => openTimelineLayerMenu(shell, openMenu, event, layer)}
    >
      <div className={css.head}>
        <Button icon tone="quiet" aria-label={visibility} title={visibility} onClick={useRun(toggleCompositeLayer, id)}>
          <Icon of={enabled ? Eye : EyeOff} />
        </Button>
        <button
          type="button"
          className={css.name}
          title={name}
          onClick={useRun(selectCompositeLayer, id)}
          onDoubleClick={useRun(quickEditLayer, id)}
        >
          <strong>{name}</strong>
          <span>
            {layerKindLabel(layer.kind)} / {layer.motion}
          </span>
        </button>
        <div className={css.opacity}>
          <span>{Math.round(layer.opacity)}%</span>
          <Slider
            {...(selected && controlMappingProps('selected-layer-opacity'))}
            aria-label={`${name} opacity`}
            value={layer.opacity}
            onChange={({ target }) => shell.run(updateCompositeLayer, id, { opacity: target.valueAsNumber })}
          />
        </div>
        <div className={css.order}>
          <button
            type="button"
            aria-label="Up"
            title="Up: further back"
            onClick={useRun(stepCompositeLayerOrder, id, -1)}
          >
            <Icon of={ChevronUp} />
          </button>
          <button
            type="button"
            aria-label="Down"
            title="Down: further in front"
            onClick={useRun(stepCompositeLayerOrder, id, 1)}
          >
            <Icon of={ChevronDown} />
          </button>
        </div>
      </div>
      <div className={css.lane} data-lane>
        <Clip {...props} />
      </div>
    </li>
  );
});
