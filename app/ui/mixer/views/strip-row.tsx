import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { keep, remembered, steady } from '../../../shared/keep.ts';
import { watchScroller } from '../../kit/watch-scroller.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import type { AudioChannel } from '../model/channel.ts';
import css from './mixer-strip.module.css';
import { MixerStrip } from './mixer-strip.tsx';
import { STRIP_PITCH } from './track-drag-handle.tsx';

/** Up to so many, every strip is there, so that a controller also reaches those that are scrolled away. */
const ALWAYS_DRAWN = 64;
/** Drawn beyond each edge of a longer row, for the wheel and the Tab key. */
const SPARE = 6;

const idsOf = remembered(steady((channels: readonly AudioChannel[]) => channels.map(({ id }) => id)));

/** The channels, side by side. */
export function StripRow() {
  const shell = useShell();
  const ids = useSelected(({ mixer }) => idsOf(mixer.channels));
  const selectedId = useSelected(({ mixer }) => mixer.selectedChannelId);
  const view = useSelected(({ mixer }) => mixer.viewMode);
  const row = useRef<HTMLDivElement>(null);
  const [first, setFirst] = useState(0);
  const [fitting, setFitting] = useState(0);
  const [open, setOpen] = useState<readonly (string | undefined)[]>([]);

  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return;
    const measure = () => {
      setFirst(Math.floor(element.scrollLeft / STRIP_PITCH));
      const withWindow = element.querySelectorAll<HTMLElement>('[data-audio-track-id]:has([aria-expanded="true"])');
      setOpen((before) =>
        keep(
          before,
          [...withWindow].map(({ dataset }) => dataset.audioTrackId),
        ),
      );
      setFitting(Math.ceil(element.clientWidth / STRIP_PITCH));
    };
    return watchScroller(element, measure);
  }, []);

  // A new track, or one that a controller has selected, may be far away.
  useEffect(() => {
    const element = row.current;
    const left = shell.state.mixer.channels.findIndex(({ id }) => id === selectedId) * STRIP_PITCH;
    if (!element || left < 0) return;
    if (left + STRIP_PITCH <= element.scrollLeft) element.scrollLeft = left;
    else if (left >= element.scrollLeft + element.clientWidth)
      element.scrollLeft = left + STRIP_PITCH - element.clientWidth;
  }, [shell, selectedId]);

  // The selected one may be in the hand, and a strip's windows live only as long as it does.
  const isDrawn = (id: string, index: number) =>
    ids.length <= ALWAYS_DRAWN ||
    id === selectedId ||
    open.includes(id) ||
    (index >= first - SPARE && index <= first + fitting + SPARE);
  return (
    <div ref={row} className={css.row} data-strip-row>
      <div className={css.strips} data-view={view} style={{ width: ids.length * STRIP_PITCH }}>
        {ids.map((id, index) => isDrawn(id, index) && <MixerStrip key={id} index={index} />)}
      </div>
    </div>
  );
}
