/*
 * Shows the selected layer's settings and decides by its kind and contents which sections appear.
 * The sections share one fields object: a layer to show, and an onChange that runs
 * updateCompositeLayer on the selected id. That layer has its place and keyframe values fixed, so
 * the transform and the keyframe editor read the real ones from the state. While there are no
 * layers, a notice stands above the sections, which are dimmed and inert.
 */
import type { ReactNode } from 'react';
import { steady } from '../../../../shared/keep.ts';
import { Badge, Column, Disclosure, Notice } from '../../../kit/index.ts';
import { useSparingList } from '../../../kit/use-sparing-list.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { isTitleKind, layerKindLabel, layerTraits } from '../../../program/model/layer-kinds.ts';
import { hasImportedVideo } from '../../../program/model/layer-media.ts';
import { updateCompositeLayer } from '../../../program/operations/composition.ts';
import { layerToEdit, useSelectedLayerId } from '../../../program/views/selected-layer.ts';
import { Slot } from '../../../shell/views/slot.tsx';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import type { State } from '../../../state.ts';
import { layerControls } from '../layer-controls.ts';
import { startPlaces } from '../start-places.ts';
import { KeyframeEditor } from './keyframe-editor.tsx';
import { LookFields, TitleFields, WordFields } from './look-fields.tsx';
import { TimingFields, TransformFields } from './placement-fields.tsx';
import { ProceduralFields } from './procedural-fields.tsx';
import { ImageTools, SourceFields, VideoTrim } from './source-fields.tsx';

/**
 * The layer without what a drag on the stage changes, so that a hundred fields aren't drawn with each step. Those that
 * show its place or its keyframes' values ask for the layer themselves.
 */
const unmovedLayer = steady((state: State, id: string): CompositeLayer => {
  const layer = layerToEdit(state, id);
  // Only the values are blanked. Ids, times and parameters stay, so a keyframe that is added,
  // removed or moved in time still counts as a change.
  const keyframes = layer.keyframes?.map((keyframe) => ({ ...keyframe, value: 0 }));
  // Two steps of a drag thus give equal contents: x 12 and x 13 both come out as 0. Don't copy
  // this layer whole into a patch, or the real one would land at 0, 0 with a scale of 100.
  return { ...layer, x: 0, y: 0, scale: 100, rotate: 0, keyframes };
});

export function SelectedLayerPanel() {
  const shell = useShell();
  const id = useSelectedLayerId();
  const layer = useSelected((state) => unmovedLayer(state, id));
  // Asked of the list itself, as the layer above is used without a check even when the list is
  // empty.
  const isEmpty = useSelected((state) => state.compositor.layers.length === 0);
  const { kind } = layer;
  // The id is bound at drawing, so a change goes to the layer whose fields were on show.
  const fields = { layer, onChange: (patch: Partial<CompositeLayer>) => shell.run(updateCompositeLayer, id, patch) };
  // A kind may have no controls of its own, hence the check below. Their key is the layer's id,
  // which mounts them anew for another layer, so no local state carries over.
  const Controls = layerControls[kind];
  return (
    <WindowPanel
      id="compositor-selected"
      label="Selected Layer"
      floatsAt={startPlaces.selected}
      overline="Selected Layer"
      title={layer.name}
      tools={<Badge>{layerKindLabel(kind)}</Badge>}
    >
      {isEmpty && <Notice>Add a layer to edit it here.</Notice>}
      <Sections isEmpty={isEmpty}>
        <Slot name="selected-layer-source" />
        <Slot name="selected-layer-color" />
        {Controls && (
          <Disclosure open title={layerKindLabel(kind)}>
            <Controls key={id} layer={layer} />
          </Disclosure>
        )}
        <WordFields {...fields} />
        {isTitleKind(kind) && <TitleFields {...fields} />}
        <LookFields {...fields} />
        <TransformFields onChange={fields.onChange} />
        <TimingFields {...fields} />
        <SourceFields {...fields} />
        {layer.proceduralParams && <ProceduralFields {...fields} params={layer.proceduralParams} />}
        {kind === 'image' && <ImageTools {...fields} />}
        {layerTraits[kind].footage && hasImportedVideo(layer) && <VideoTrim {...fields} />}
        <KeyframeEditor />
      </Sections>
    </WindowPanel>
  );
}

/**
 * inert puts the fields out of reach of both pointer and Tab key while they stay mounted; dimming
 * alone would leave them usable.
 */
function Sections({ isEmpty, children }: { readonly isEmpty: boolean; readonly children: ReactNode }) {
  return (
    <Column
      ref={useSparingList<HTMLDivElement>()}
      gap={8}
      inert={isEmpty}
      style={isEmpty ? { opacity: 0.45 } : undefined}
    >
      {children}
    </Column>
  );
}
