/*
 * Lists the saved uploads in a window, with upload and refresh above them, or an empty state when
 * there are none. The list comes from the shell's state, while uploading and reloading go through
 * the uploads engine, whose status is shown below the buttons. Selection is looked up by account
 * and handed down to the cards, which report clicks back to it along with the keys in display
 * order.
 */
import { ListChecks, ListX, RefreshCw } from 'lucide-react';
import { Badge, Button, EmptyState, Icon, Row, StatusLine } from '../../../kit/index.ts';
import { userUploads } from '../../../library/engine/user-uploads.ts';
import { UploadButton } from '../../../library/views/upload-controls.tsx';
import type { UserAsset } from '../../../program/model/live-background.ts';
import { manageSelection } from '../../../shell/views/manage-selection.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import { startPlaces } from '../start-places.ts';
import css from './uploads.module.css';
import { UserAssetCard } from './user-asset-card.tsx';

/** The Compositor's, which Live and the AI Studio borrow. */
export function UserUploadsPanel() {
  const uploads = useEngine(userUploads);
  const assets = useSelected(({ library }) => library.userAssets);
  return (
    <WindowPanel
      id="user-uploads"
      label="User Uploads"
      floatsAt={startPlaces.uploads}
      overline="Layer Type"
      title="User Uploads"
      tools={<Badge>{assets.length} saved</Badge>}
    >
      <Row wrap>
        <UploadButton upload={(file) => uploads.uploadUserAsset(file)}>Upload Image or Video</UploadButton>
        <Button icon title="Refresh" aria-label="Refresh" onClick={() => void uploads.loadUserAssets()}>
          <Icon of={RefreshCw} />
        </Button>
      </Row>
      <StatusLine of={uploads.uploadStatus} />
      {assets.length > 0 ? (
        <Cards assets={assets} />
      ) : (
        <EmptyState title="No saved uploads yet">Upload videos, images, and reusable visual elements here.</EmptyState>
      )}
    </WindowPanel>
  );
}

/**
 * Mounted only when there is at least one upload, so the selection row never stands above an empty
 * list.
 */
function Cards({ assets }: { readonly assets: readonly UserAsset[] }) {
  const selection = manageSelection(useShell().account.id);
  // In the order in which the cards are drawn. Select all takes this list, and each choice passes
  // it on, so both work on just what the panel lists.
  const keys = assets.map(({ key }) => key);
  // A set, since it is asked once for the count and once more for each card. The count goes
  // through the listed keys and not the selected ids: with ids a, b and x selected and cards a, b
  // and c listed, it says 2.
  const selected = new Set(selection.ids);
  return (
    <>
      <Row gap={0}>
        <span className={css.count}>{keys.filter((key) => selected.has(key)).length} media selected</span>
        <Button
          icon
          tone="quiet"
          title="Select all media"
          aria-label="Select all media"
          onClick={() => selection.all(keys)}
        >
          <Icon of={ListChecks} />
        </Button>
        <Button
          icon
          tone="quiet"
          title="Clear media selection"
          aria-label="Clear media selection"
          onClick={selection.clear}
        >
          <Icon of={ListX} />
        </Button>
      </Row>
      <ul aria-label="Saved uploads" className={css.cards}>
        {assets.map((asset) => (
          <UserAssetCard
            key={asset.key}
            asset={asset}
            isSelected={selected.has(asset.key)}
            onSelect={(modifiers) => selection.choose(asset.key, keys, modifiers)}
          />
        ))}
      </ul>
    </>
  );
}
