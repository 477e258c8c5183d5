import { Component, useLayoutEffect, useRef } from 'react';
import { keep } from '../../../shared/keep.ts';
import { loadFaces } from '../looks/faces.ts';
import type { ProgramState } from '../model/program-state.ts';
import { pictureHeight, pictureWidth, type Scene, type ScenePart, sceneOf } from '../scene/scene.ts';
import { BackdropCanvas } from './backdrop-canvas.tsx';
import css from './stage.module.css';
import { TextSlideView } from './text-slide.tsx';

type Shown = { readonly program: ProgramState };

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
    return <div className={css.stage}>{program && <Picture program={program} />}</div>;
  }
}

function Picture({ program }: Shown) {
  const picture = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (picture.current ? fillSurroundings(picture.current) : undefined), []);
  // A part that is the same as before keeps its identity: nothing of it is measured or painted again.
  const scene = useRef<Scene>([]);
  scene.current = keep(scene.current, sceneOf(program));
  return (
    <div ref={picture} className={css.picture}>
      {scene.current.map((part) => (
        <Part key={part.kind} part={part} />
      ))}
    </div>
  );
}

function Part({ part }: { readonly part: ScenePart }) {
  switch (part.kind) {
    case 'backdrop':
      return <BackdropCanvas backdrop={part} />;
    case 'text':
      return <TextSlideView slide={part} />;
  }
}

function fillSurroundings(picture: HTMLElement): () => void {
  const surroundings = picture.parentElement;
  if (!surroundings) return () => {};
  const observer = new ResizeObserver(() => {
    const { clientWidth, clientHeight } = surroundings;
    picture.style.scale = String(Math.min(clientWidth / pictureWidth, clientHeight / pictureHeight));
  });
  observer.observe(surroundings);
  return () => observer.disconnect();
}
