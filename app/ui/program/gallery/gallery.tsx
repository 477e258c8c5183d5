import { useEffect, useRef } from 'react';
import { framesOf } from '../media/frames.ts';
import { livePictures } from '../media/live-pictures.ts';
import type { ProgramState } from '../model/program-state.ts';
import { PicturePainter } from '../paint/picture-painter.ts';
import { pictureOf } from '../scene/picture.ts';
import { Stage } from '../stage/stage.tsx';
import css from './gallery.module.css';
import { groups } from './scenes.ts';
import { Workbench } from './workbench.tsx';

/** Every look, as the page shows it and as the stream paints it. Both have to be the same, and worth looking at. */
export function Gallery() {
  const address = new URLSearchParams(window.location.search);
  const [wanted, single] = [address.get('only'), address.get('show')];
  const shown = groups.flatMap(({ scenes }) => scenes).find(({ name }) => name === single);
  if (shown) return <Stage program={shown.program} />;
  if (address.has('edit')) return <Workbench />;
  const patterns = Number(address.get('patterns'));
  if (patterns > 0) return <Patterns number={patterns} />;
  return (
    <main className={css.gallery}>
      {groups
        .filter(({ title }) => !wanted || title === wanted)
        .map(({ title, scenes }) => (
          <section key={title}>
            <h2>{title}</h2>
            <div className={css.scenes}>
              {scenes.map(({ name, program }) => (
                <figure key={name} className={css.scene}>
                  <div className={css.pair}>
                    <div className={css.picture}>
                      <Stage program={program} surface={`${title} ${name}`} />
                    </div>
                    <PaintedPicture program={program} surface={`${title} ${name}`} />
                  </div>
                  <figcaption>{name}</figcaption>
                </figure>
              ))}
            </div>
          </section>
        ))}
    </main>
  );
}

/** As many moving backgrounds side by side as are asked for, each another one. */
function Patterns({ number }: { readonly number: number }) {
  const scenes = groups.find(({ title }) => title === 'Moving backgrounds')?.scenes ?? [];
  return (
    <main className={css.scenes}>
      {scenes.slice(0, number).map(({ name, program }) => (
        <div key={name} className={css.picture}>
          <Stage program={program} surface={name} />
        </div>
      ))}
    </main>
  );
}

type PaintedProps = { readonly program: ProgramState; readonly surface: string };

function PaintedPicture({ program, surface }: PaintedProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    const painter = new PicturePainter((layerId) => livePictures.find(surface, layerId));
    const shownSince = Date.now();
    let isSeen = false;
    const sight = new IntersectionObserver((entries) => {
      isSeen = entries.at(-1)?.isIntersecting ?? false;
    });
    sight.observe(context.canvas);
    const stop = framesOf(window).listen((now) => {
      if (isSeen) painter.paint(context, pictureOf(program, { now, shownSince }));
    });
    return () => {
      stop();
      sight.disconnect();
    };
  }, [program, surface]);
  return <canvas ref={canvas} className={css.picture} width={480} height={270} />;
}
