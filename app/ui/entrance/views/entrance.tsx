import type { ReactNode } from 'react';
import css from './entrance.module.css';

type EntranceProps = {
  readonly children: ReactNode;
  /** Stands quietly below the picture. */
  readonly aside?: ReactNode;
};

/** What a person sees before the workspace: on the left what to do, on the right what it is for. */
export function Entrance({ children, aside }: EntranceProps) {
  return (
    <main className={css.entrance}>
      <div className={css.door}>
        <div className={css.inside}>{children}</div>
      </div>
      <div className={css.room}>
        <div className={css.screen} aria-hidden="true">
          <p>
            Amazing grace!
            <br />
            How sweet the sound
          </p>
        </div>
        {aside}
      </div>
    </main>
  );
}
