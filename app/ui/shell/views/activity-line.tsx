import { Popover } from '../../kit/index.ts';
import css from './activity-line.module.css';
import { useSelected } from './use-shell.ts';

/** What happened last; a click shows all of it, and what happened before. */
export function ActivityLine() {
  const { latest, earlier } = useSelected((state) => state.activity);
  return (
    <Popover
      title="Last actions"
      button={
        <button type="button" className={css.line}>
          <span className={css.label}>Last action</span>
          <output className={css.latest} aria-live="polite">
            {latest}
          </output>
        </button>
      }
    >
      <ol>
        {/* In a narrow window the line itself has no room for a long sentence. */}
        {[latest, ...earlier].map((sentence, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same sentence may stand there twice
          <li key={index}>{sentence}</li>
        ))}
      </ol>
    </Popover>
  );
}
