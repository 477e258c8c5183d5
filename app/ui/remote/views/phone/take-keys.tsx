/*
 * Provides the three large keys that drive the show, whose meaning depends on the mode. Each key
 * hands useCuePress a function instead of a finished command, so mode and selection are read from
 * the view that the link passes in.
 */
import { Button } from '../../../kit/button.tsx';
import { Keys } from './parts.tsx';
import { useCuePress } from './press.tsx';
import type { AreaProps, CueCommand } from './use-paired.ts';

/**
 * States what the phone believes it is taking: the revision for layers, the selected cue for the
 * queue, where the same id is both target and expectation.
 */
const take: CueCommand = ({ mode, selected = '', revision = '' }) =>
  mode === 'layer'
    ? { type: 'layer.take', expected: revision }
    : { type: 'queue.take', id: selected, expected: selected };

const back: CueCommand = ({ mode, selected: expected }) =>
  mode === 'layer' ? { type: 'layer.restart' } : { type: 'queue.previous', expected };

const on: CueCommand = ({ mode, playing, selected: expected }) =>
  mode === 'layer' ? { type: 'layer.playback', value: !playing } : { type: 'queue.next', expected };

export function Take() {
  return (
    <Button tone="take" size="large" {...useCuePress(take)}>
      TAKE
    </Button>
  );
}

/** TAKE keeps its place, between what steps the cues or plays the layers. */
export function TakeKeys({ view: { mode, playing } }: AreaProps) {
  const isInLayers = mode === 'layer';
  return (
    <Keys>
      <Button size="large" {...useCuePress(back)}>
        {isInLayers ? 'RESTART' : 'PREV'}
      </Button>
      <Take />
      <Button size="large" {...useCuePress(on)}>
        {!isInLayers ? 'NEXT' : playing ? 'PAUSE' : 'PLAY'}
      </Button>
    </Keys>
  );
}
