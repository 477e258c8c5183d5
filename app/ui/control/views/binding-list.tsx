/*
 * Lists key bindings in the order given, each with a button that asks for confirmation before it
 * runs removeBinding in the shell.
 */
import { Button, withDeleteConfirmation } from '../../kit/index.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import type { KeyBinding } from '../model/bindings.ts';
import { removeBinding } from '../operations/learn.ts';
import css from './midi-control-panel.module.css';

type BindingListProps = {
  /**
   * Reaches the `ul` through the rest props, so it names the list and isn't used while the hint
   * stands in its place.
   */
  readonly 'aria-label': string;
  readonly empty: string;
  readonly bindings: readonly KeyBinding[];
};

/** The keys that were taught, newest first. */
export function BindingList({ empty, bindings, ...list }: BindingListProps) {
  // Hooks must run in the same order on each render, so this comes before the early return for an
  // empty list.
  const shell = useShell();
  if (bindings.length === 0) return <p className={css.hint}>{empty}</p>;
  return (
    <ul {...list}>
      {bindings.map((binding) => (
        <li key={binding.id} className={css.binding}>
          <div>{binding.label}</div>
          <Button
            tone="quiet"
            aria-label={`Remove ${binding.label}`}
            onClick={withDeleteConfirmation(() => shell.run(removeBinding, binding.id), `Remove ${binding.label}`)}
          >
            Remove
          </Button>
        </li>
      ))}
    </ul>
  );
}
