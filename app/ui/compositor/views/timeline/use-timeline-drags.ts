import { type PointerEvent, type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { clamp } from '../../../../shared/clamp.ts';
import { holdPointer } from '../../../kit/hold-pointer.ts';
import type { Keyframe } from '../../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import type { ClipSide } from '../../model/clip.ts';
import { inSeconds, layerOf, playheadAt, snapped, timelineExtent } from '../../model/timeline.ts';
import { moveKeyframe, selectKeyframe } from '../../operations/keyframes.ts';
import { changeCompositor, moveCompositeLayerTo, selectCompositeLayer } from '../../operations/layers.ts';
import { seekPlayhead, setPlayback } from '../../operations/playhead.ts';
import { placeClip, placeClipEdge, putClipBack } from '../../operations/timeline.ts';

type Press = PointerEvent<HTMLElement>;

export type TimelineDrags = {
  readonly dragTimelineClip: (press: Press, layer: CompositeLayer) => void;
  readonly dragClipEdge: (press: Press, layer: CompositeLayer, side: ClipSide) => void;
  readonly dragKeyframe: (press: Press, layer: CompositeLayer, keyframe: Keyframe) => void;
  readonly dragPlayhead: (press: Press) => void;
};

/** What the pointer holds, and how long the timeline was when it took hold. */
type Held = { readonly grip: 'clip' | 'time'; readonly layerId: string | undefined; readonly extent: number };

/** Where the pointer is, in seconds: on the timeline, and from where it was pressed. */
type Reach = { readonly time: number; readonly travel: number; readonly extent: number };

type Gesture = {
  readonly grip: Held['grip'];
  readonly layer?: CompositeLayer;
  /** It moves the playhead too, so Escape has to put that back. */
  readonly scrubs?: boolean;
  readonly move: (reach: Reach, pointer: globalThis.PointerEvent) => void;
  readonly dropped: () => string;
  readonly clicked?: () => void;
};

/** What is scrolled away, or lies under the ruler, isn't under the pointer. */
function showsHeight(scroller: HTMLElement | null, y: number): boolean {
  if (!scroller) return false;
  const { top, bottom } = scroller.getBoundingClientRect();
  return y >= top + Number.parseFloat(getComputedStyle(scroller).scrollPaddingTop) && y < bottom;
}

/** The four things that can be pulled on the timeline. */
export function useTimelineDrags(tracks: RefObject<HTMLElement | null>, scroller: RefObject<HTMLElement | null>) {
  const shell = useShell();
  const [held, setHeld] = useState<Held>();
  const stop = useRef<() => void>(undefined);
  useEffect(() => () => stop.current?.(), []);

  const drags = useMemo((): TimelineDrags => {
    const pull = (press: Press, { grip, layer, scrubs, move, dropped, clicked }: Gesture): Reach | undefined => {
      const lane = press.currentTarget.closest('[data-lane]')?.getBoundingClientRect();
      if (press.button !== 0 || !lane || !tracks.current) return undefined;
      press.preventDefault();
      stop.current?.();
      // First, so that a number that is being typed still reaches the layer that it was meant for.
      press.currentTarget.focus({ preventScroll: true, focusVisible: false });
      if (layer) shell.run(selectCompositeLayer, layer.id);
      const before = shell.state.compositor;
      const playhead = playheadAt(before, Date.now());
      const extent = timelineExtent(before);
      const seconds = (pixels: number): number => (pixels / Math.max(1, lane.width)) * extent;
      const reach = (x: number): Reach => ({
        time: clamp(seconds(x - lane.left), 0, extent),
        travel: seconds(x - press.clientX),
        extent,
      });
      setHeld({ grip, layerId: layer?.id, extent });
      stop.current = holdPointer(tracks.current, press, {
        move: (pointer) => move(reach(pointer.clientX), pointer),
        giveBack() {
          if (layer) shell.run(putClipBack, layer.id, before.layers);
          if (scrubs) shell.run(changeCompositor, { time: playhead, playing: before.playing, origin: null });
        },
        end(how) {
          setHeld(undefined);
          if (how === 'dropped') shell.say(dropped());
          if (how === 'clicked') clicked?.();
        },
      });
      return reach(press.clientX);
    };

    /** Tracks are equally high. Asked each time: the wheel may scroll them under the pointer. */
    const trackAt = (y: number): number | undefined => {
      const list = tracks.current?.getBoundingClientRect();
      if (!list || y < list.top || y >= list.bottom || !showsHeight(scroller.current, y)) return undefined;
      return Math.floor(((y - list.top) / list.height) * shell.state.compositor.layers.length);
    };

    return {
      dragTimelineClip(press, layer) {
        const { id, name } = layer;
        pull(press, {
          grip: 'clip',
          layer,
          move({ travel, extent }, { altKey, clientY }) {
            const start = layer.start + travel;
            shell.run(placeClip, id, altKey ? start : snapped(start, shell.state.compositor.snap), extent);
            const index = trackAt(clientY);
            if (index !== undefined) shell.run(moveCompositeLayerTo, id, index);
          },
          dropped: () => `${name} moved to ${inSeconds((layerOf(shell.state.compositor, id) ?? layer).start)}`,
        });
      },

      dragClipEdge(press, layer, side) {
        pull(press, {
          grip: 'time',
          layer,
          move: ({ time, extent }) => shell.run(placeClipEdge, layer.id, side, time, extent),
          dropped: () => `${layer.name} timing adjusted`,
        });
      },

      dragKeyframe(press, layer, keyframe) {
        pull(press, {
          grip: 'time',
          layer,
          scrubs: true,
          move({ time }) {
            shell.run(moveKeyframe, layer.id, keyframe.id, time);
            shell.run(seekPlayhead, time);
          },
          dropped: () => 'Keyframe moved',
          clicked: () => shell.run(selectKeyframe, layer.id, keyframe),
        });
      },

      dragPlayhead(press) {
        const scrub = ({ time }: Reach, { shiftKey }: { readonly shiftKey: boolean }) =>
          shell.run(seekPlayhead, time, shiftKey);
        const arrived = (): string => `Playhead moved to ${inSeconds(shell.state.compositor.time)}`;
        const first = pull(press, {
          grip: 'time',
          scrubs: true,
          move: scrub,
          dropped: arrived,
          clicked: () => shell.say(arrived()),
        });
        if (!first) return;
        shell.run(setPlayback, false);
        scrub(first, press);
      },
    };
  }, [shell, tracks, scroller]);

  return { drags, held };
}
