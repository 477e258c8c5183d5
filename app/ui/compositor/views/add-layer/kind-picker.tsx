import {
  ChevronLeft,
  CircleHelp,
  Clock,
  Film,
  FolderOpen,
  Globe,
  Hourglass,
  Image,
  type LucideIcon,
  PanelBottom,
  Shapes,
  Sparkles,
  Trophy,
  Type,
  Video,
} from 'lucide-react';
import { type ComponentProps, useRef } from 'react';
import { flushSync } from 'react-dom';
import { Button, Grid, Icon, Row, Tile } from '../../../kit/index.ts';
import type { CompositeLayerKind } from '../../../program/model/layer.ts';
import { motions } from '../../../program/model/layer-choices.ts';
import { layerKindDefaults } from '../../../program/model/layer-defaults.ts';
import { showPanel } from '../../../shell/views/show-panel.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { openUserUploads, pickerLabel, selectNewLayerKind } from '../../operations/add-layers.ts';
import { changeCompositor } from '../../operations/layers.ts';
import shared from '../compositor.module.css';
import css from './add-layer.module.css';
import { BackgroundLibrary, ElementLibrary, TitleLibrary } from './libraries.tsx';

const kinds: readonly (readonly [kind: CompositeLayerKind, icon: LucideIcon, line?: string])[] = [
  ['quiz', CircleHelp],
  ['scoreboard', Trophy],
  ['countdown', Hourglass],
  ['timer', Clock],
  ['animated-title', Type],
  ['video', Film],
  ['video-feed', Video],
  ['web-link', Globe],
  ['background', Sparkles, 'Dynamic worship backgrounds'],
  ['element', Shapes, 'Cross, Bible, dove and more'],
  ['image', Image],
  ['lower-third', PanelBottom],
];

const motionNames: Readonly<Record<string, string>> = motions;

/** The kinds of layers, and the catalogue of the chosen one. */
export function KindPicker() {
  const shell = useShell();
  const isOpen = useSelected((state) => state.compositor.layerPickerOpen);
  const chosen = useSelected((state) => state.compositor.newLayer.kind);
  const showsUploads = useSelected((state) => !state.workspace.hiddenWindows.includes('user-uploads'));
  const section = useRef<HTMLElement>(null);
  /** What was pressed is gone then: eye and keyboard go on from what stands in its place. */
  const turn = (change: () => void) => () => {
    flushSync(change);
    section.current?.scrollIntoView({ block: 'start' });
    section.current?.querySelector('button')?.focus({ preventScroll: true });
  };
  return (
    <>
      <section ref={section} aria-label="Layer type" className={shared.group}>
        {isOpen ? (
          <Grid least={104}>
            {kinds.map(([kind, icon, line]) => (
              <Kind
                key={kind}
                icon={icon}
                title={pickerLabel(kind)}
                detail={line ?? motionNames[layerKindDefaults[kind].motion]}
                chosen={kind === chosen}
                onClick={turn(() => shell.run(selectNewLayerKind, kind))}
              />
            ))}

            <Kind
              icon={FolderOpen}
              title="User"
              detail="Saved uploads"
              chosen={showsUploads}
              onClick={() =>
                showPanel(
                  'user-uploads',
                  turn(() => shell.run(openUserUploads)),
                )
              }
            />
          </Grid>
        ) : (
          <Row style={{ justifyContent: 'space-between' }}>
            <h3 className={shared.subject}>{pickerLabel(chosen)}</h3>
            <Button onClick={turn(() => shell.run(changeCompositor, { layerPickerOpen: true }))}>
              <Icon of={ChevronLeft} />
              Layer types
            </Button>
          </Row>
        )}
      </section>
      {chosen === 'background' && <BackgroundLibrary />}
      {(chosen === 'animated-title' || chosen === 'lower-third') && <TitleLibrary kind={chosen} />}
      {chosen === 'element' && <ElementLibrary />}
    </>
  );
}

function Kind({ icon, title, ...tile }: ComponentProps<typeof Tile> & { readonly icon: LucideIcon }) {
  return (
    <Tile
      {...tile}
      title={
        <span className={css.kind}>
          <Icon of={icon} />
          {title}
        </span>
      }
    />
  );
}
