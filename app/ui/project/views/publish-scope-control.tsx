import { Button } from '../../kit/index.ts';
import { LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { chooseProject } from '../operations/choose-project.ts';
import css from './project-bar.module.css';

const scopes = [
  ['private', 'Just me'],
  ['public', 'Everyone'],
] as const;

/** Whether what the administrator saves next is for everyone. Other accounts see nothing of it. */
export function PublishScopeControl({ label = 'Publish' }: { readonly label?: string }) {
  const shell = useShell();
  const chosen = useSelected((state) => state.project.publishScope);
  if (shell.account.id !== LOCAL_ADMIN_ID) return null;
  return (
    <fieldset className={css.scope} aria-label={`${label} visibility`}>
      <span className={css.status}>{label}</span>
      {scopes.map(([publishScope, words]) => (
        <Button
          key={publishScope}
          pressed={publishScope === chosen}
          onClick={() => void shell.run(chooseProject, { publishScope })}
        >
          {words}
        </Button>
      ))}
    </fieldset>
  );
}
