import { ChevronLeft } from 'lucide-react';
import { Button, Grid, Icon, Row, Tile } from '../../../kit/index.ts';
import type { CompositeLayerKind } from '../../../program/model/layer.ts';
import { layerKindDefaults } from '../../../program/model/layer-defaults.ts';
import { useRun, useSelected, useShell } from '../../../shell/use-shell.ts';
import { useSlotIsFilled } from '../../../shell/views/slot.tsx';
import { openUserUploads, pickerLabel, selectNewLayerKind } from '../../operations/add-layers.ts';
import { changeCompositor } from '../../operations/layers.ts';
import css from '../compositor.module.css';
import { BackgroundLibrary, ElementLibrary, TitleLibrary } from './libraries.tsx';

const kinds: readonly CompositeLayerKind[] = [
  'quiz',
  'scoreboard',
  'countdown',
  'timer',
  'animated-title',
  'video',
  'video-feed',
  'web-link',
  'background',
  'element',
  'image',
  'lower-third',
];

const lines: { readonly [Kind in CompositeLayerKind]?: string } = {
  background: 'Dynamic worship backgrounds',
  element: 'Cross, Bible, dove and more',
};

/** The kinds of layers, and the catalogue of the chosen one. */
export function KindPicker() {
  const isOpen = useSelected((state) => state.compositor.layerPickerOpen);
  const kind = useSelected((state) => state.compositor.newLayer.kind);
  const open = useRun(changeCompositor, { layerPickerOpen: true });
  return (
    <>
      <section aria-label="Layer type" className={css.group}>
        {isOpen ? (
          <Kinds chosen={kind} />
        ) : (
          <Row>
            <Button tone="quiet" style={{ paddingLeft: 2 }} onClick={open}>
              <Icon of={ChevronLeft} />
              Layer types
            </Button>
            <h3 className={css.subject}>{pickerLabel(kind)}</h3>
          </Row>
        )}
      </section>
      {kind === 'background' && <BackgroundLibrary />}
      {(kind === 'animated-title' || kind === 'lower-third') && <TitleLibrary kind={kind} />}
      {kind === 'element' && <ElementLibrary />}
    </>
  );
}

function Kinds({ chosen }: { readonly chosen: CompositeLayerKind }) {
  const shell = useShell();
  const hasUploads = useSlotIsFilled('user-uploads');
  const showsUploads = useSelected((state) => !state.workspace.hiddenWindows.includes('user-uploads'));
  return (
    <Grid least={104}>
      {kinds.map((kind) => (
        <Tile
          key={kind}
          title={pickerLabel(kind)}
          detail={lines[kind] ?? layerKindDefaults[kind].motion}
          chosen={kind === chosen}
          onClick={() => shell.run(selectNewLayerKind, kind)}
        />
      ))}
      {hasUploads && (
        <Tile title="User" detail="Saved uploads" chosen={showsUploads} onClick={() => shell.run(openUserUploads)} />
      )}
    </Grid>
  );
}
