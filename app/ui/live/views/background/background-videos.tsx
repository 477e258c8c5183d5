import { useState } from 'react';
import { Button, Column, Disclosure, EmptyState, Grid, Row, StatusLine, Thumbnail, Tile } from '../../../kit/index.ts';
import { userUploads } from '../../../library/engine/user-uploads.ts';
import { formatByteSize } from '../../../library/model/user-asset.ts';
import { BackgroundSwatch } from '../../../library/views/background-swatch.tsx';
import { UploadButton } from '../../../library/views/upload-controls.tsx';
import { isVideoAsset } from '../../../program/model/live-background.ts';
import { backgroundPreset } from '../../../program/model/program-background.ts';
import { restoreProceduralBackground, setLiveVideoBackground } from '../../../program/operations/background.ts';
import { restorePanel } from '../../../shell/operations/panels.ts';
import { showPanel } from '../../../shell/views/show-panel.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { accountVideos } from '../../model/background-videos.ts';

/** The account's own videos. None of them is loaded while the drawer is shut. */
export function BackgroundVideos() {
  const shell = useShell();
  const [open, setOpen] = useState(false);
  const uploads = useSelected(({ library }) => library.userAssets);
  const layers = useSelected(({ compositor }) => compositor.layers);
  const videos = accountVideos(uploads, layers);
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
          <UploadTools />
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
                detail={video.sourceLabel ?? formatByteSize(video.size)}
                picture={<Thumbnail src={video.url} isVideo />}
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

function UploadTools() {
  const shell = useShell();
  const uploads = useEngine(userUploads);
  const add = async (file: File): Promise<void> => {
    const before = shell.state.program.liveBackgroundSelection;
    const asset = await uploads.uploadUserAsset(file);
    // A film takes its time: it must not push aside what was chosen meanwhile.
    const isWanted = before === shell.state.program.liveBackgroundSelection;
    if (asset && isVideoAsset(asset) && isWanted) shell.run(setLiveVideoBackground, asset);
  };
  const open = (): void =>
    showPanel('user-uploads', () =>
      shell.run((state, moment) => ({ ...restorePanel(state, moment, 'user-uploads'), say: 'Account uploads opened' })),
    );
  return (
    <>
      <Row wrap>
        <UploadButton accept="video/*" upload={add}>
          Add Video
        </UploadButton>
        <Button onClick={open}>Open Uploads</Button>
        <Button onClick={() => void uploads.loadUserAssets()}>Refresh</Button>
      </Row>
      <StatusLine of={uploads.uploadStatus} />
    </>
  );
}
