/*
 * Draws one checkbox for each scope that exists and reports the whole new selection on every
 * click. It keeps no state: the caller must pass the reported scopes back in, or the boxes stay as
 * they were.
 */
import { type RemoteScope, remoteScopes } from '../../../shared/remote-command.ts';
import { CheckBox } from '../../kit/index.ts';
import css from './setup.module.css';

type ScopeBoxesProps = {
  readonly queuesLabel: string;
  readonly scopes: readonly RemoteScope[];
  readonly onScopes: (scopes: readonly RemoteScope[]) => void;
  readonly disabled?: boolean;
};

export function ScopeBoxes({ queuesLabel, scopes, onScopes, disabled }: ScopeBoxesProps) {
  // Keeps each scope whose membership differs from being the clicked one: the clicked scope flips
  // and the rest stay. The result follows the order of remoteScopes, not of the clicks, and has no
  // duplicates.
  const toggle = (scope: RemoteScope) =>
    onScopes(remoteScopes.filter((one) => (one === scope) !== scopes.includes(one)));
  return (
    <div className={css.scopes}>
      {remoteScopes.map((scope) => (
        <CheckBox
          key={scope}
          label={scope === 'queues' ? queuesLabel : <span className={css.scope}>{scope}</span>}
          checked={scopes.includes(scope)}
          disabled={disabled}
          onChange={() => toggle(scope)}
        />
      ))}
    </div>
  );
}
