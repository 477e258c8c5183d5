import { useState } from 'react';
import { Column, Disclosure, EmptyState, Grid, Tile } from '../../../kit/index.ts';
import { BackgroundSwatch } from '../../../library/views/background-swatch.tsx';
import { backgroundPreset } from '../../../program/model/program-background.ts';
import { restoreProceduralBackground, setLiveVideoBackground } from '../../../program/operations/background.ts';
import { Slot } from '../../../shell/views/slot.tsx';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { layerVideos } from '../../model/background-videos.ts';

/** The account's own videos. None of them is loaded while the drawer is shut. */
export function BackgroundVideos() {
  const shell = useShell();
  const [open, setOpen] = useState(false);
  const videos = layerVideos(useSelected(({ compositor }) => compositor.layers));
  const { mode, asset, presetId } = useSelected(({ program }) => program.liveBackgroundSelection);
  return (
    <Disclosure
      aria-label="Account upload video backgrounds"
      title="Compositor video uploads"
      state={`${videos.length} reusable ${videos.length === 1 ? 'video' : 'videos'}`}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      {open && (
        <Column gap={8}>
          <Slot name="background-uploads" />
          <Grid least={118}>
            <Tile
              title="Motion Library"
              picture={<BackgroundSwatch preset={backgroundPreset(presetId)} />}
              chosen={mode === 'procedural'}
              onClick={() => shell.run(restoreProceduralBackground)}
            />
            {videos.map((video) => (
              <Tile
                key={video.key}
                title={video.name}
                detail={video.sourceLabel}
                picture={<video src={video.url} preload="metadata" muted playsInline />}
                chosen={mode === 'user-video' && asset?.url === video.url}
                onClick={() => shell.run(setLiveVideoBackground, video)}
              />
            ))}
          </Grid>
          {videos.length === 0 && (
            <EmptyState title="No account videos yet">
              Upload a video in Compositor User Uploads, then use it here as a live background.
            </EmptyState>
          )}
        </Column>
      )}
    </Disclosure>
  );
}
