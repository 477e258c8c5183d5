import { useEffect, useRef } from 'react';
import { framesOf } from '../media/frames.ts';
import type { ProgramState } from '../model/program-state.ts';
import { ProgramPainter } from '../paint/program-painter.ts';
import { OutputStage, Stage } from '../stage/stage.tsx';
import { colorGroups } from './color-scenes.ts';
import css from './gallery.module.css';
import { groups as plainGroups } from './scenes.ts';
import { Workbench } from './workbench.tsx';

const groups = [...plainGroups, ...colorGroups];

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
                      <OutputStage program={program} surface={`${title} ${name}`} />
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
    // Only while it is in sight: each plays videos and patterns of its own.
    let painter: ProgramPainter | undefined;
    const sight = new IntersectionObserver((entries) => {
      painter?.close();
      painter = entries.at(-1)?.isIntersecting ? new ProgramPainter(`painted ${surface}`) : undefined;
    });
    sight.observe(context.canvas);
    const stop = framesOf(window).listen((now) => painter?.drawProgramOutput(context, program, now));
    return () => {
      stop();
      sight.disconnect();
      painter?.close();
    };
  }, [program, surface]);
  return <canvas ref={canvas} className={css.picture} width={480} height={270} />;
}
