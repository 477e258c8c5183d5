import { type CSSProperties, useEffect, useRef } from 'react';
import { Badge, EmptyState } from '../../../kit/index.ts';
import { useSparingList } from '../../../kit/use-sparing-list.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import { selectedLayer, timelineExtent } from '../../model/timeline.ts';
import { startPlaces } from '../start-places.ts';
import { PlayheadLine, Ruler } from './ruler.tsx';
import css from './timeline.module.css';
import { EditTools, TimelineSettings } from './timeline-tools.tsx';
import { Track } from './track.tsx';
import { useTimelineDrags } from './use-timeline-drags.ts';

export function TimelinePanel() {
  const extent = useSelected((state) => timelineExtent(state.compositor));
  return (
    <WindowPanel
      id="compositor-timeline"
      label="Timeline"
      floatsAt={startPlaces.timeline}
      overline="Timeline"
      title={`${extent}s sequence`}
      style={{ containerType: 'inline-size' }}
      tools={
        <>
          <EditTools />
          <Badge>Composite</Badge>
        </>
      }
    >
      <TimelineSettings />
      <Tracks extent={extent} />
    </WindowPanel>
  );
}

function Tracks({ extent: present }: { readonly extent: number }) {
  const layers = useSelected((state) => state.compositor.layers);
  const selectedId = useSelected((state) => selectedLayer(state.compositor).id);
  const parameter = useSelected((state) => state.compositor.keyframeParameter);
  const tracks = useSparingList<HTMLOListElement>();
  const scroller = useRef<HTMLDivElement>(null);
  const { drags, held } = useTimelineDrags(tracks, scroller);
  const order = layers.map(({ id }) => id).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the track in hand stays in sight when it changes places
  useEffect(() => {
    tracks.current?.querySelector(':scope > :focus-within')?.scrollIntoView({ block: 'nearest' });
  }, [order]);
  // The last layer may decide the extent. While it is pulled, the scale under the pointer holds still.
  const extent = held?.extent ?? present;
  return (
    <div ref={scroller} className={css.timeline}>
      <div className={css.sheet} style={{ '--extent': extent } as CSSProperties}>
        <Ruler extent={extent} onPress={drags.dragPlayhead} />
        <ol ref={tracks} aria-label="Timeline tracks" className={css.tracks} data-held={held?.grip}>
          {layers.map((layer) => (
            <Track
              key={layer.id}
              layer={layer}
              selected={layer.id === selectedId}
              parameter={layer.id === selectedId ? parameter : undefined}
              dragged={layer.id === held?.layerId}
              drags={drags}
            />
          ))}
        </ol>
        {layers.length === 0 ? (
          <EmptyState title="No layers yet">Begin with a background from Add Layer.</EmptyState>
        ) : (
          <PlayheadLine extent={extent} />
        )}
      </div>
    </div>
  );
}
