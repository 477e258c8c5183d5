import { Badge, Column, Disclosure, Notice } from '../../../kit/index.ts';
import { type CompositeLayer, layerKindLabel } from '../../../program/model/layer.ts';
import { hasImportedVideo } from '../../../program/model/layer-media.ts';
import { QuizLayerPanel, ScoreboardLayerPanel, TimerLayerPanel } from '../../../program/views/layer-panels.tsx';
import { useSelected, useShell } from '../../../shell/use-shell.ts';
import { Slot } from '../../../shell/views/slot.tsx';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import { selectedLayer } from '../../model/timeline.ts';
import { updateCompositeLayer } from '../../operations/layers.ts';
import { KeyframeEditor } from './keyframe-editor.tsx';
import { LookFields, TitleFields, WordFields } from './look-fields.tsx';
import { TimingFields, TransformFields } from './placement-fields.tsx';
import { ProceduralFields } from './procedural-fields.tsx';
import { ImageTools, SourceFields, VideoTrim } from './source-fields.tsx';

const ownControls = {
  quiz: QuizLayerPanel,
  scoreboard: ScoreboardLayerPanel,
  countdown: TimerLayerPanel,
  timer: TimerLayerPanel,
} as const;

const hasOwnControls = (kind: string): kind is keyof typeof ownControls => kind in ownControls;

export function SelectedLayerPanel() {
  const shell = useShell();
  const layer = useSelected((state) => selectedLayer(state.compositor));
  const isEmpty = useSelected((state) => state.compositor.layers.length === 0);
  const { id, kind } = layer;
  const fields = { layer, onChange: (patch: Partial<CompositeLayer>) => shell.run(updateCompositeLayer, id, patch) };
  const OwnControls = hasOwnControls(kind) ? ownControls[kind] : undefined;
  return (
    <WindowPanel
      id="compositor-selected"
      label="Selected Layer"
      overline="Selected Layer"
      title={layer.name}
      tools={<Badge>{layerKindLabel(kind)}</Badge>}
    >
      {isEmpty && <Notice>Add a layer to edit it here.</Notice>}
      <Column gap={8} inert={isEmpty} style={isEmpty ? { opacity: 0.45 } : undefined}>
        <Slot name="selected-layer-color" />
        {OwnControls && (
          <Disclosure open title={layerKindLabel(kind)}>
            <OwnControls key={id} layer={layer} />
          </Disclosure>
        )}
        <WordFields {...fields} />
        {(kind === 'animated-title' || kind === 'lower-third') && <TitleFields {...fields} />}
        <LookFields {...fields} />
        <TransformFields {...fields} />
        <TimingFields {...fields} />
        <SourceFields {...fields} />
        {layer.proceduralParams && <ProceduralFields {...fields} params={layer.proceduralParams} />}
        {kind === 'image' && <ImageTools {...fields} />}
        {['video', 'video-feed', 'background'].includes(kind) && hasImportedVideo(layer) && <VideoTrim {...fields} />}
        <KeyframeEditor layer={layer} />
      </Column>
    </WindowPanel>
  );
}
