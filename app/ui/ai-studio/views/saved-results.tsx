/*
 * Shows the user's stored assets as tiles, with a button that loads them again. A clicked tile
 * runs the operation that adds its asset to the compositor as a layer. The tiles are drawn from
 * the library state, not from what the load returns.
 */
import { addAssetAsLayer } from '../../compositor/operations/assets.ts';
import { Button, EmptyState, Grid, Panel, Thumbnail, Tile } from '../../kit/index.ts';
import { userUploads } from '../../library/engine/user-uploads.ts';
import { isVideoAsset } from '../../program/model/live-background.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';

/**
 * The list is cut, not sorted, so the state must hold the newest first. Of 30 assets, the last 18
 * get no tile.
 */
const NEWEST = 12;

export function SavedResults() {
  const shell = useShell();
  const uploads = useEngine(userUploads);
  const assets = useSelected(({ library }) => library.userAssets);
  return (
    <Panel
      overline="AI Library"
      title="Saved Results"
      tools={<Button onClick={() => void uploads.loadUserAssets()}>Refresh</Button>}
    >
      {assets.length === 0 ? (
        <EmptyState title="No generated media yet">Generate or upload media to build your reusable library.</EmptyState>
      ) : (
        <Grid least={150}>
          {assets.slice(0, NEWEST).map((asset) => (
            <Tile
              key={asset.key}
              title={asset.name}
              picture={<Thumbnail src={asset.url} isVideo={isVideoAsset(asset)} />}
              onClick={() => shell.run(addAssetAsLayer, shell.account, asset)}
            />
          ))}
        </Grid>
      )}
    </Panel>
  );
}
