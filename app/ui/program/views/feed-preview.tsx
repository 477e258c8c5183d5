import { type ReactNode, type SyntheticEvent, useLayoutEffect, useRef, useState } from 'react';
import { Column, NumberField } from '../../kit/index.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { clampFrameTime, type InspectionMedia, isSafeMediaUrl, stillOutput } from '../model/feed-preview.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { Stage } from '../stage/stage.tsx';
import css from './feed-preview.module.css';

const [WIDTH, HEIGHT] = [640, 360];

/** What an output shows, to be looked at only: nothing plays, no camera starts. */
export function AssignedOutputPreview({ state }: { readonly state: ProgramState }) {
  const still = stillOutput(state);
  return still ? <Stage program={still} surface="assigned" isStill /> : null;
}

/** A composition at a moment of the operator's choice. */
export function StaticCompositionPreview({ cue }: { readonly cue: Cue }) {
  const [chosen, choose] = useState(0);
  const duration = cue.composition?.duration ?? 0;
  const time = clampFrameTime(chosen, duration);
  const still = stillOutput({ ...defaultProgramState, cue }, time);
  if (!cue.composition || !still) return null;
  return (
    <Column>
      <NumberField
        label="Frame time (s)"
        min={0}
        max={clampFrameTime(3600, duration)}
        step={0.1}
        value={time}
        onValue={choose}
      />
      <div className={css.frame} role="img" aria-label={`Static composition frame at ${time} seconds`}>
        <Stage program={still} surface="assigned" isStill />
      </div>
    </Column>
  );
}

type MediaProps = { readonly media: InspectionMedia };

export function SourceThumbnail({ media: { source, name, type } }: MediaProps) {
  const [failed, setFailed] = useState(false);
  if (type === 'video') return <span>Video source: {name}</span>;
  if (failed || !isSafeMediaUrl(source)) return <span>Image unavailable: {name}</span>;
  const description = `Image source: ${name}`;
  return (
    <figure className={css.thumbnail}>
      <img
        src={source}
        alt={description}
        loading="lazy"
        decoding="async"
        draggable={false}
        onError={() => setFailed(true)}
      />
      <figcaption>Image source</figcaption>
    </figure>
  );
}

const mute = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>): void => {
  if (!currentTarget.muted) currentTarget.muted = true;
};

/** A film with its controls, that never makes a sound. */
export function MutedMediaPreview({ media: { source, name, type } }: MediaProps) {
  const [failed, setFailed] = useState(false);
  if (failed || !isSafeMediaUrl(source)) return <span>Media unavailable: {name}</span>;
  if (type === 'image') return <img className={css.media} src={source} alt={name} onError={() => setFailed(true)} />;
  return (
    <video
      className={css.media}
      src={source}
      aria-label={`Muted preview: ${name}`}
      controls
      muted
      playsInline
      preload="metadata"
      onVolumeChange={mute}
      onKeyDown={(event) => event.stopPropagation()}
      onError={() => setFailed(true)}
    />
  );
}

/** Shows what is laid out at 640 x 360 as large as there is room. */
export function ScaledFeedFrame({ children }: { readonly children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const [scale, setScale] = useState(0);
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width = 0, height = 0 } = entry?.contentRect ?? {};
      setScale(Math.min(width / WIDTH, height / HEIGHT));
    });
    if (frame.current) observer.observe(frame.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={frame} className={css.scaled} role="img" aria-label="Assigned output preview">
      <div style={{ width: WIDTH, height: HEIGHT, scale: String(scale) }}>{children}</div>
    </div>
  );
}
