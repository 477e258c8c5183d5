import { Component, useMemo, useRef } from 'react';
import { keep } from '../../../shared/keep.ts';
import { loadFaces } from '../looks/faces.ts';
import type { ProgramState } from '../model/program-state.ts';
import { isMoving, type Picture, pictureOf } from '../scene/picture.ts';
import { BackdropCanvas } from './backdrop-canvas.tsx';
import { LayerView } from './layer-view.tsx';
import { PictureContext } from './picture-context.ts';
import css from './stage.module.css';
import { TextSlideView } from './text-slide.tsx';
import { useMoment, useRoom, useShownSince } from './use-moment.ts';

type Shown = {
  readonly program: ProgramState;
  /** Which of the window's pictures this is: the stream paints the live layers of one of them. */
  readonly surface?: string;
  /** Only to be looked at: no pattern moves. */
  readonly isStill?: boolean;
};

/**
 * What the audience sees, live and as large as there is room. Monitors and output windows all show this. A fault keeps
 * the last good picture until another Program comes.
 */
export class Stage extends Component<Shown, { readonly failed: boolean }> {
  static getDerivedStateFromError(): { readonly failed: boolean } {
    return { failed: true };
  }

  override state = { failed: false };
  private good: ProgramState | undefined;
  private bad: ProgramState | undefined;

  override componentDidMount(): void {
    void loadFaces();
    this.judge();
  }

  override componentDidUpdate(): void {
    this.judge();
  }

  private judge(): void {
    const { program } = this.props;
    if (!this.state.failed) this.good = program;
    else if (!this.bad) this.bad = program;
    else if (program !== this.bad) {
      this.bad = undefined;
      this.setState({ failed: false });
    }
  }

  override render() {
    const program = this.state.failed ? this.good : this.props.program;
    return (
      <div className={css.stage}>
        {program && (
          <PictureView
            program={program}
            surface={this.props.surface ?? 'program'}
            isStill={this.props.isStill ?? false}
          />
        )}
      </div>
    );
  }
}

function PictureView({ program, surface, isStill }: Required<Shown>) {
  const picture = useRef<HTMLDivElement>(null);
  const { pixels, isSeen } = useRoom(picture);
  const now = useMoment(isSeen && isMoving(program));
  const shownSince = useShownSince(program.cue, now);
  // A part that is the same as before keeps its identity: nothing of it is measured or painted again.
  const parts = useRef<Picture>([]);
  parts.current = keep(parts.current, pictureOf(program, { now, shownSince, isStill }));
  const context = useMemo(() => ({ surface, pixels, isSeen }), [surface, pixels, isSeen]);
  return (
    <div ref={picture} className={css.picture}>
      <PictureContext value={context}>
        {parts.current.map((part) => (
          <Part key={part.kind === 'layer' ? part.id : part.kind} part={part} />
        ))}
      </PictureContext>
    </div>
  );
}

function Part({ part }: { readonly part: Picture[number] }) {
  switch (part.kind) {
    case 'dark':
      return <div className={css.dark} />;
    case 'backdrop':
      return <BackdropCanvas backdrop={part} />;
    case 'layer':
      return <LayerView layer={part} />;
    case 'text':
      return <TextSlideView slide={part} />;
  }
}
