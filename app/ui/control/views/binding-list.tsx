import { Button, withDeleteConfirmation } from '../../kit/index.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { removeBinding } from '../operations/learn.ts';
import css from './midi-control-panel.module.css';

type Binding = { readonly id: string; readonly label: string };

type BindingListProps<B> = {
  readonly 'aria-label': string;
  readonly empty: string;
  readonly bindings: readonly B[];
  readonly detailOf?: (binding: B) => string;
};

/** What was taught, newest first. */
export function BindingList<B extends Binding>({ empty, bindings, detailOf, ...list }: BindingListProps<B>) {
  const shell = useShell();
  if (bindings.length === 0) return <p className={css.hint}>{empty}</p>;
  return (
    <ul {...list}>
      {bindings.map((binding) => (
        <li key={binding.id} className={css.binding}>
          <div>
            {binding.label}
            {detailOf && <p className={css.ticker}>{detailOf(binding)}</p>}
          </div>
          <Button
            tone="quiet"
            aria-label={`Remove ${binding.label}`}
            onClick={withDeleteConfirmation(() => shell.run(removeBinding, binding.id), 'Remove')}
          >
            Remove
          </Button>
        </li>
      ))}
    </ul>
  );
}
