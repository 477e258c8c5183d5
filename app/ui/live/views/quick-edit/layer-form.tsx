import { layerControls } from '../../../compositor/views/layer-controls.ts';
import {
  EffectSelect,
  LayerColor,
  type LayerFieldsProps,
  LayerNumber,
  MotionSelect,
} from '../../../compositor/views/layer-fields.tsx';
import { controlMappingProps } from '../../../control/model/control-mapping.ts';
import { CheckBox, Column, Grid, Row, TextArea, TextField } from '../../../kit/index.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { isTitleKind, layerTraits } from '../../../program/model/layer-kinds.ts';
import { isScreenCapture } from '../../../program/model/new-layer.ts';
import { updateLayerIn } from '../../../program/operations/edited-layer.ts';
import { useLayerPlace } from '../../../program/views/layer-place.ts';
import { Slot } from '../../../shell/views/slot.tsx';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { layerSources } from './layer-source.tsx';
import { TitleChooser } from './title-chooser.tsx';

/** What a layer says stands first, then where its picture comes from, then how it is placed. */
export function LayerForm({ layer }: { readonly layer: CompositeLayer }) {
  const shell = useShell();
  const place = useLayerPlace();
  const inLayerMode = useSelected(({ program }) => program.liveTabMode === 'layer');
  const { id, kind } = layer;
  const onChange = (patch: Partial<CompositeLayer>) => shell.run(updateLayerIn, place, id, patch);
  const [Controls, Source] = [layerControls[kind], layerSources[kind]];
  return (
    <Column gap={10}>
      <Row gap={12}>
        {/* It may be empty: a lower third without a second line shows it there. */}
        <TextField
          grow
          aria-label="Composition layer name"
          placeholder="Name"
          value={layer.name}
          onChange={({ target }) => onChange({ name: target.value })}
        />
        <CheckBox
          label="Show layer"
          checked={layer.enabled}
          onChange={({ target }) => onChange({ enabled: target.checked })}
        />
      </Row>
      {Controls && <Controls layer={layer} />}
      {Source ? (
        <Source layer={layer} onChange={onChange} />
      ) : (
        <TextArea
          label="Content"
          aria-label="Composition layer content"
          rows={2}
          value={layer.content}
          onChange={({ target }) => onChange({ content: target.value })}
        />
      )}
      {isTitleKind(kind) && inLayerMode && <TitleChooser layer={layer} kind={kind} onChange={onChange} />}
      <Placement
        layer={layer}
        onChange={onChange}
        hasTimes={place.in !== 'layer-mode'}
        hasFont={layerTraits[kind].sized === true}
      />
      <Slot name="quick-edit-layer" />
    </Column>
  );
}

type PlacementProps = LayerFieldsProps<CompositeLayer> & {
  /** A layer of the layer mode always lasts its whole loop. */
  readonly hasTimes: boolean;
  readonly hasFont: boolean;
};

const mapped = (name: 'opacity' | 'scale' | 'rotate' | 'x' | 'y') => controlMappingProps(`selected-layer-${name}`);

function Placement({ hasTimes, hasFont, ...fields }: PlacementProps) {
  const hasLook = !isScreenCapture(fields.layer);
  const loose = { ...fields, loose: true };
  return (
    <>
      {hasLook && (
        <Grid least={130}>
          <MotionSelect {...fields} label="Motion" aria-label="Composition layer motion" />
          <EffectSelect {...fields} label="Effect" aria-label="Composition layer effect" />
        </Grid>
      )}
      <Grid least={90}>
        <LayerNumber {...fields} {...mapped('opacity')} label="Opacity" of="opacity" min={0} max={100} />
        <LayerNumber {...loose} {...mapped('scale')} label="Scale" of="scale" min={1} max={1000} />
        <LayerNumber {...loose} {...mapped('rotate')} label="Rotate" of="rotate" min={-360} max={360} />
        <LayerNumber {...loose} {...mapped('x')} label="X" of="x" min={-120} max={120} />
        <LayerNumber {...loose} {...mapped('y')} label="Y" of="y" min={-120} max={120} />
        {hasFont && <LayerNumber {...loose} label="Font" of="fontSize" min={12} max={140} />}
        {hasTimes && <LayerNumber {...fields} label="Start" of="start" min={0} />}
        {hasTimes && <LayerNumber {...fields} label="Length" of="duration" min={1} />}
        {hasLook && <LayerColor {...fields} label="Color" />}
      </Grid>
    </>
  );
}
