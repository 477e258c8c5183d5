import { Component, type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { useSignal } from '../../shell/views/use-signal.ts';
import { loadFaces } from '../looks/faces.ts';
import { imageCache } from '../looks/images.ts';
import { Changeover } from '../media/changeover.ts';
import { LAYER_BACKGROUND_ID } from '../model/derived.ts';
import type { ProgramState } from '../model/program-state.ts';
import { compositionTime, type Editing } from '../scene/composition-scene.ts';
import { shareOut } from '../scene/crowd.ts';
import { withRefusalsNamed } from '../scene/for-audience.ts';
import { isMoving, type Picture, pictureOf } from '../scene/picture.ts';
import type { SceneLayer } from '../scene/scene-layer.ts';
import { BackdropCanvas } from './backdrop-canvas.tsx';
import { CrowdCanvas } from './crowd-canvas.tsx';
import { type CompositionEditing, LayerHandles } from './layer-handles.tsx';
import { LayerView } from './layer-view.tsx';
import { MasterSurface } from './master-surface.tsx';
import { PictureContext } from './picture-context.ts';
import css from './stage.module.css';
import { TextSlideView } from './text-slide.tsx';
import { useGroundLight } from './use-ground-light.ts';
import { useKept } from './use-kept.ts';
import { useMoment, useRoom, useShownSince } from './use-moment.ts';

type StageProps = {
  readonly program: ProgramState;
  /** Which of the window's pictures this is: small pictures take their live layers from one of them. */
  readonly surface?: string;
  /** Only to be looked at: no pattern moves. */
  readonly isStill?: boolean;
  /** Lets the operator take hold of the layers of a composition. */
  readonly editing?: CompositionEditing;
};

/** A picture for the operator, live and as large as there is room: what is missing has a card with its name. */
export function Stage({ program, surface = 'program', isStill = false, editing }: StageProps) {
  const place = useRef<HTMLDivElement>(null);
  const { pixels, isSeen } = useRoom(place);
  const now = useMoment(isSeen && isMoving(program), { isEdited: editing !== undefined });
  const shownSince = useShownSince(program.cue, now);
  const [pinned, setPinned] = useState<Editing['pinned']>();
  const held = editing && { selectedLayerId: editing.selectedLayerId, pinned };
  const refused = useSignal(imageCache.refused);
  const parts = useKept(() =>
    withRefusalsNamed(pictureOf(program, { now, shownSince, isStill, editing: held }), refused),
  );
  const scene = useMemo(() => parts.filter((part) => part.kind === 'layer'), [parts]);
  const { composition } = program.cue;
  return (
    <Screen {...{ place, surface, pixels, isSeen, program }} picture={parts}>
      {editing && composition && (
        <LayerHandles
          {...editing}
          layers={composition.layers.filter(({ id }) => id !== LAYER_BACKGROUND_ID)}
          scene={scene}
          time={compositionTime(composition, now, shownSince)}
          pixels={pixels}
          onPin={setPinned}
        />
      )}
    </Screen>
  );
}

type OutputStageProps = Pick<StageProps, 'program' | 'surface'> & {
  /** At the desk: what is missing still has its card. */
  readonly namesMissing?: boolean;
};

/** What an audience sees, which gets no picture before it is whole. */
export function OutputStage({ program: wanted, surface = 'program', namesMissing }: OutputStageProps) {
  const place = useRef<HTMLDivElement>(null);
  const { pixels, isSeen } = useRoom(place);
  const [changeover] = useState(() => new Changeover(surface, namesMissing));
  const now = useMoment(isSeen && isMoving(wanted), {});
  // The card of a drawing that is refused comes into a picture that stands still, too.
  useSignal(imageCache.refused);
  const { isWaiting, ...shown } = changeover.at(wanted, now);
  useMoment(isWaiting, {});
  return <Screen {...{ place, surface, pixels, isSeen }} {...shown} />;
}

type ScreenProps = {
  readonly place: RefObject<HTMLDivElement | null>;
  readonly surface: string;
  readonly pixels: number;
  readonly isSeen: boolean;
  readonly program: ProgramState;
  readonly picture: Picture;
  readonly coming?: readonly SceneLayer[];
  readonly children?: ReactNode;
};

function Screen({ place, surface, pixels, isSeen, program, picture: plain, coming = [], children }: ScreenProps) {
  const picture = useGroundLight(plain, surface, isSeen);
  const context = useMemo(() => ({ surface, pixels, isSeen }), [surface, pixels, isSeen]);
  useEffect(() => void loadFaces(), []);
  const layers = program.cue.composition?.layers;
  const { placed, painted } = useMemo(() => shareOut(picture, layers ?? []), [picture, layers]);
  return (
    <div className={css.stage}>
      <div ref={place} className={css.picture}>
        <PictureContext value={context}>
          {coming.length > 0 && <div className={css.cover} />}
          {/* In one list: what was coming keeps its elements, and the frames that they have, when it is shown. */}
          {[...placed, ...coming].map((part, index) => (
            <GuardedPart
              key={part.kind === 'layer' ? `layer ${part.id}` : part.kind}
              part={part}
              isComing={index >= placed.length}
            />
          ))}
          {painted && <CrowdCanvas picture={painted} placed={placed} />}
          <MasterSurface picture={picture} effects={program.masterEffects} />
        </PictureContext>
        {children}
      </div>
    </div>
  );
}

type PartProps = { readonly part: Picture[number]; readonly isComing: boolean };
type Guard = Pick<PartProps, 'part'> & { readonly hasFailed: boolean };

/** A part that can't be shown is left out until it changes. The others go on, and no video begins anew. */
class GuardedPart extends Component<PartProps, Guard> {
  override state = { part: this.props.part, hasFailed: false };

  static getDerivedStateFromProps({ part }: PartProps, guard: Guard): Guard {
    return part === guard.part ? guard : { part, hasFailed: false };
  }

  static getDerivedStateFromError(): Partial<Guard> {
    return { hasFailed: true };
  }

  override render(): ReactNode {
    return this.state.hasFailed ? null : <Part {...this.props} />;
  }
}

function Part({ part, isComing }: PartProps) {
  switch (part.kind) {
    case 'dark':
      return <div className={css.dark} />;
    case 'backdrop':
      return <BackdropCanvas backdrop={part} />;
    case 'layer':
      return <LayerView layer={part} isComing={isComing} />;
    case 'text':
      return <TextSlideView slide={part} />;
  }
}
