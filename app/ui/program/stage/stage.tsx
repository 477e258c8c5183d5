import { useLayoutEffect, useRef } from 'react';
import { keep } from '../../../shared/keep.ts';
import type { ProgramState } from '../model/program-state.ts';
import { pictureHeight, pictureWidth, type Scene, type ScenePart, sceneOf } from '../scene/scene.ts';
import { BackdropCanvas } from './backdrop-canvas.tsx';
import css from './stage.module.css';
import { TextSlideView } from './text-slide.tsx';

/** What the audience sees, live and as large as there is room. Monitors and output windows all show this. */
export function Stage({ program }: { readonly program: ProgramState }) {
  const picture = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (picture.current ? fillSurroundings(picture.current) : undefined), []);
  // A part that is the same as before keeps its identity: nothing of it is measured or painted again.
  const scene = useRef<Scene>([]);
  scene.current = keep(scene.current, sceneOf(program));
  return (
    <div className={css.stage}>
      <div ref={picture} className={css.picture}>
        {scene.current.map((part) => (
          <Part key={part.kind} part={part} />
        ))}
      </div>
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
