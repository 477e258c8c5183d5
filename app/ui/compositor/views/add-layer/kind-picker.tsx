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
import { Button, Icon, Row, Tile } from '../../../kit/index.ts';
import { layerKindDefaults } from '../../../program/model/layer-defaults.ts';
import { type CompositeLayerKind, isTitleKind } from '../../../program/model/layer-kinds.ts';
import { motionLabels } from '../../../program/model/motion.ts';
import { showPanel } from '../../../shell/views/show-panel.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { openUserUploads, pickerLabel, selectNewLayerKind } from '../../operations/add-layers.ts';
import { changeCompositor } from '../../operations/layers.ts';
import shared from '../compositor.module.css';
import css from './add-layer.module.css';
import { BackgroundLibrary, ElementLibrary, TitleLibrary } from './libraries.tsx';

type KindTile = {
  readonly icon: LucideIcon;
  /** Absent: how a new one moves. */
  readonly line?: string;
};

/** In the order in which they are offered. */
const tiles: Readonly<Record<CompositeLayerKind, KindTile>> = {
  quiz: { icon: CircleHelp },
  scoreboard: { icon: Trophy },
  countdown: { icon: Hourglass },
  timer: { icon: Clock },
  'animated-title': { icon: Type },
  video: { icon: Film },
  'video-feed': { icon: Video },
  'web-link': { icon: Globe },
  background: { icon: Sparkles, line: 'Dynamic worship backgrounds' },
  element: { icon: Shapes, line: 'Cross, Bible, dove and more' },
  image: { icon: Image },
  'lower-third': { icon: PanelBottom },
};

const kinds = Object.keys(tiles) as readonly CompositeLayerKind[];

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
          <div className={css.kinds}>
            {kinds.map((kind) => (
              <Kind
                key={kind}
                icon={tiles[kind].icon}
                title={pickerLabel(kind)}
                detail={tiles[kind].line ?? motionLabels[layerKindDefaults[kind].motion]}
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
          </div>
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
      {isTitleKind(chosen) && <TitleLibrary kind={chosen} />}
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
