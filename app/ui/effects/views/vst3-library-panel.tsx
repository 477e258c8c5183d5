import { useEffect } from 'react';
import { Button, Row, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import type { Vst3Library } from '../engine/vst3-library.ts';
import css from './plugins.module.css';

export function Vst3LibraryPanel({ library }: { readonly library: Vst3Library }) {
  const catalog = useSignal(library.catalog);
  const { isBusy } = useSignal(library.status);
  const instruments = catalog.filter(({ instrument }) => instrument).length;
  const disabled = isBusy || !library.bridge;
  useEffect(() => void library.initializeCatalog(), [library]);
  return (
    <section className={css.section} aria-label="VST3 library">
      <h3>VST3 library</h3>
      <Row wrap>
        <Button disabled={disabled} onClick={() => library.refreshCatalog()}>
          Check for new plugins
        </Button>
        <Button disabled={disabled} onClick={() => library.refreshCatalog(true)}>
          Retry skipped plugins
        </Button>
        <span className={css.note}>
          {catalog.length - instruments} effects · {instruments} instruments
        </span>
      </Row>
      <StatusLine of={library.status} />
    </section>
  );
}
