import { useEffect, useState } from 'react';
import { feedsOf } from '../media/frame-player.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { SceneLayer } from '../scene/scene-layer.ts';
import css from './layer-handles.module.css';

type StatusProps = { readonly layer: CompositeLayer; readonly placed: SceneLayer };

/** Why a web link shows nothing, or a GIF stands still. Among the handles, so that no audience ever reads it. */
export function SourceStatus({ layer, placed }: StatusProps) {
  const content = placed.parts.find(({ key }) => key === 'picture')?.content;
  const source = content?.kind === 'live' && 'url' in content.source ? content.source : undefined;
  const [feeds, url] = [source && feedsOf(source), source?.url];
  const [status, setStatus] = useState('');
  useEffect(() => {
    if (feeds && url) return feeds.subscribe(url, (_, told) => setStatus(told));
  }, [feeds, url]);
  const words = source ? status : layer.kind === 'web-link' && 'Add a web link in the layer settings.';
  if (!words) return null;
  return (
    <span role="status" className={css.status}>
      {words}
    </span>
  );
}
