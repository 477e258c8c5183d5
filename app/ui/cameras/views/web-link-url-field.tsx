import { useState } from 'react';
import { webSourceUrl } from '../../../shared/web-link.ts';
import { Button, Column, Notice, Row, TextField } from '../../kit/index.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { updateLayerIn } from '../../program/operations/edited-layer.ts';
import { useLayerPlace } from '../../program/views/layer-place.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import css from './cameras.module.css';
import { Form } from './form.tsx';

/** Nothing for a layer of another kind. */
export function WebLinkUrlField({ layer }: { readonly layer: CompositeLayer | undefined }) {
  return layer?.kind === 'web-link' && <Draft key={`${layer.id} ${layer.webUrl}`} layer={layer} />;
}

/** Half an address is never loaded. */
function Draft({ layer: { id, webUrl = '' } }: { readonly layer: CompositeLayer }) {
  const shell = useShell();
  const place = useLayerPlace();
  const [draft, setDraft] = useState(webUrl);
  const [isRefused, setRefused] = useState(false);
  const load = () => {
    try {
      shell.run(updateLayerIn, place, id, { webUrl: webSourceUrl(draft.trim()) });
      setRefused(false);
    } catch {
      setRefused(true);
    }
  };
  return (
    <Form onSubmit={load}>
      <fieldset className={css.group}>
        <legend>Web Link</legend>
        <Column>
          <Row style={{ alignItems: 'flex-end' }}>
            <TextField
              grow
              type="url"
              label="Graphics URL"
              aria-label="Web Link URL"
              placeholder="https://…"
              value={draft}
              onChange={({ target }) => setDraft(target.value)}
            />
            <Button type="submit">Load web link</Button>
          </Row>
          {isRefused && (
            <Notice tone="error">Enter a valid HTTPS link without a username or password in the address.</Notice>
          )}
          <p className={css.note}>
            Paste the provider’s overlay or browser-source URL. The desktop app renders it without audio.
          </p>
        </Column>
      </fieldset>
    </Form>
  );
}
