import { type CSSProperties, Fragment, useMemo, useSyncExternalStore } from 'react';
import type { SingerRole } from '../../queue/model/singer-role.ts';
import { SingerRoleIcon } from '../../queue/views/singer-role-icon.tsx';
import { facesLoaded, measureFace, onFacesLoaded } from '../looks/faces.ts';
import { layOutText, type PlacedRow } from '../looks/text-layout.ts';
import type { TextFace, TextSlide } from '../scene/scene.ts';
import css from './text-slide.module.css';

export function TextSlideView({ slide }: { readonly slide: TextSlide }) {
  const faces = useSyncExternalStore(onFacesLoaded, facesLoaded);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a face that has arrived gives the same text other widths
  const layout = useMemo(() => layOutText(slide, measureFace), [slide, faces]);
  return (
    <div className={css.text} style={{ left: layout.left, width: layout.width, textAlign: slide.align }}>
      <Line rows={layout.heading} face={slide.headingFace} color={slide.headingColor} />
      {layout.lines.map(({ rows, singer }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place; the next page brings new words to it
        <Line key={index} rows={rows} face={slide.face} color={slide.color} singer={singer} />
      ))}
    </div>
  );
}

type LineProps = {
  readonly rows: readonly PlacedRow[];
  readonly face: TextFace;
  readonly color: string;
  readonly singer?: SingerRole | undefined;
};

/** One paragraph, however many rows it takes: a reader speaks it in one breath. */
function Line({ rows, face, color, singer }: LineProps) {
  const look: CSSProperties = {
    color,
    fontFamily: face.family,
    fontWeight: face.weight,
    fontStyle: face.italic ? 'italic' : 'normal',
  };
  return (
    <p dir="auto" style={look}>
      {rows.map(({ text, baseline, size }, index) => (
        <Fragment key={baseline}>
          {index > 0 && ' '}
          <span className={css.row} style={{ top: baseline - size, fontSize: size }}>
            {singer && index === 0 && (
              <span className={css.singer}>
                <SingerRoleIcon role={singer} />
              </span>
            )}
            {text}
          </span>
        </Fragment>
      ))}
    </p>
  );
}
