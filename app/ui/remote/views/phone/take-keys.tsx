import { Keys } from './parts.tsx';
import { Press } from './press.tsx';
import type { AreaProps } from './use-paired.ts';

export function Take({ view: { mode, selected = '', revision = '' } }: AreaProps) {
  return (
    <Press
      tone="take"
      size="large"
      command={
        mode === 'layer'
          ? { type: 'layer.take', expected: revision }
          : { type: 'queue.take', id: selected, expected: selected }
      }
    >
      TAKE
    </Press>
  );
}

/** TAKE keeps its place, between what steps the cues or plays the layers. */
export function TakeKeys({ view }: AreaProps) {
  const { mode, playing, selected: expected } = view;
  const isInLayers = mode === 'layer';
  return (
    <Keys>
      <Press size="large" command={isInLayers ? { type: 'layer.restart' } : { type: 'queue.previous', expected }}>
        {isInLayers ? 'RESTART' : 'PREV'}
      </Press>
      <Take view={view} />
      <Press
        size="large"
        command={isInLayers ? { type: 'layer.playback', value: !playing } : { type: 'queue.next', expected }}
      >
        {!isInLayers ? 'NEXT' : playing ? 'PAUSE' : 'PLAY'}
      </Press>
    </Keys>
  );
}
