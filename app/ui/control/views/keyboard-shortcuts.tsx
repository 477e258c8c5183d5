import { Fragment } from 'react';
import { Column, Disclosure, StatusLine } from '../../kit/index.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { defaultKeyShortcuts } from '../model/default-keys.ts';
import { startKeyLearn } from '../operations/learn.ts';
import { BindingList } from './binding-list.tsx';
import { LearnRow } from './learn-row.tsx';
import css from './midi-control-panel.module.css';

export function KeyboardShortcuts() {
  const shell = useShell();
  const bindings = useSelected(({ control }) => control.keyBindings);
  const status = useSelected(({ control }) => control.keyStatus);
  return (
    <>
      <Disclosure title="Keyboard shortcuts" state={bindings.length > 0 && `${bindings.length} learned`}>
        <Column>
          <LearnRow by="key" onLearn={(command) => shell.run(startKeyLearn, command)} />
          <StatusLine>{status}</StatusLine>
          <BindingList aria-label="Keyboard shortcuts" empty="No keyboard shortcuts yet" bindings={bindings} />
        </Column>
      </Disclosure>
      <Disclosure title="Default keyboard controls">
        <dl className={css.keys}>
          {defaultKeyShortcuts.map(({ key, label }) => (
            <Fragment key={key}>
              <dt>
                <kbd>{key}</kbd>
              </dt>
              <dd>{label}</dd>
            </Fragment>
          ))}
        </dl>
      </Disclosure>
    </>
  );
}
