import { Column } from '../../kit/index.ts';
import { Entrance } from './entrance.tsx';
import css from './gate-panel.module.css';

/** Stands in the console's place while nothing can be read or written. It goes by itself. */
export function FullDisk() {
  return (
    <Entrance>
      <Column gap={12}>
        <h1 className={css.name}>The disk of this computer is full</h1>
        <p className={css.kind}>
          Your work is safe, and Program stays as it is. Delete or move some large files, such as recordings: the
          console opens by itself as soon as there is room.
        </p>
      </Column>
    </Entrance>
  );
}
