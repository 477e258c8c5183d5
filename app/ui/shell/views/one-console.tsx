import { type ReactNode, useEffect, useState } from 'react';
import { Button, Column, Notice, Spinner } from '../../kit/index.ts';
import { ConsoleLock } from '../engine/console-lock.ts';
import { useServices } from '../use-services.ts';
import { Entrance } from './entrance.tsx';
import css from './gate-panel.module.css';

type Control = 'asking' | 'here' | 'elsewhere' | 'refused';

/** Shows the workspace in one window of this computer. The others say where it is, and can take it over. */
export function OneConsole({ children }: { readonly children: ReactNode }) {
  const { bridge } = useServices();
  const [lock, setLock] = useState<ConsoleLock>();
  const [control, setControl] = useState<Control>('asking');

  useEffect(() => {
    const opened = new ConsoleLock(() => setControl('elsewhere'));
    setLock(opened);
    void opened.take().then((taken) => setControl(taken ? 'here' : 'elsewhere'));
    return () => opened.close();
  }, []);

  // By now the workspace has gone from here, and has saved.
  useEffect(() => {
    if (control === 'elsewhere') lock?.giveUp();
  }, [control, lock]);

  // The work is in another window, which an update would end unsaved.
  useEffect(() => (control === 'here' ? undefined : bridge?.answer('prepare-update', () => false)), [control, bridge]);

  if (control === 'here') return children;
  const takeOver = async () => {
    setControl('asking');
    // The page starts anew with all that the other window saved.
    if (await lock?.takeOver()) window.location.reload();
    else setControl('refused');
  };
  return (
    <Entrance>
      {control === 'asking' ? (
        <Spinner>Opening the workspace…</Spinner>
      ) : (
        <Column gap={12}>
          <h1 className={css.name}>Corvellan is open in another window</h1>
          <p className={css.kind}>That window saves your work and runs Program.</p>
          {control === 'refused' && (
            <Notice tone="error">The other window doesn’t answer. Close it, then try again.</Notice>
          )}
          <Button tone="primary" size="large" onClick={() => void takeOver()}>
            Take control here
          </Button>
        </Column>
      )}
    </Entrance>
  );
}
