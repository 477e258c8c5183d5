import { useEffect } from 'react';
import { Button, Notice, Row, Spinner } from '../../kit/index.ts';
import { useAttempt } from '../../shell/views/use-attempt.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import type { Vst3Library } from '../engine/vst3-library.ts';
import css from './plugins.module.css';

export function Vst3LibraryPanel({ library }: { readonly library: Vst3Library }) {
  const catalog = useSignal(library.catalog);
  const message = useSignal(library.message);
  const { attempt, busy } = useAttempt('The plugins could not be checked');
  const instruments = catalog.filter(({ instrument }) => instrument).length;
  const disabled = busy || !library.bridge;
  useEffect(() => void library.initializeCatalog(), [library]);
  return (
    <section className={css.section} aria-label="VST3 library">
      <h3>VST3 library</h3>
      <Row wrap>
        <Button disabled={disabled} onClick={() => attempt(() => library.refreshCatalog())}>
          Check for new plugins
        </Button>
        <Button disabled={disabled} onClick={() => attempt(() => library.refreshCatalog(true))}>
          Retry skipped plugins
        </Button>
        <span className={css.note}>
          {catalog.length - instruments} effects · {instruments} instruments
        </span>
        {busy && <Spinner>Checking plugins…</Spinner>}
      </Row>
      {message && <Notice tone="warn">{message}</Notice>}
    </section>
  );
}
