/*
 * Draws one saved upload as a list item that can be selected, added as a layer, applied to the
 * selected layer, put behind Program or deleted. The outer card keeps its list item mounted and
 * fills it only while it is near the visible area. Selection belongs to the parent: a click on the
 * card and one on the check box both report through the same callback, and the outcome comes back
 * as a prop. The memoized content takes the asset alone, so a change of selection gives it no new
 * props and no reason to draw again.
 */
import { Trash2 } from 'lucide-react';
import { type MouseEvent, memo, useState } from 'react';
import { Button, CheckBox, Icon, Notice, Thumbnail, withDeleteConfirmation } from '../../../kit/index.ts';
import { useIsInView } from '../../../kit/use-is-in-view.ts';
import { userUploads } from '../../../library/engine/user-uploads.ts';
import { formatByteSize } from '../../../library/model/user-asset.ts';
import { isVideoAsset, type UserAsset } from '../../../program/model/live-background.ts';
import { setLiveVideoBackground } from '../../../program/operations/background.ts';
import { allLayers } from '../../../program/operations/layer-places.ts';
import type { SelectionModifiers } from '../../../shell/model/selection.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import { addAssetAsLayer, applyAssetToSelectedLayer } from '../../operations/assets.ts';
import css from './uploads.module.css';

type CardProps = {
  readonly asset: UserAsset;
  readonly isSelected: boolean;
  readonly onSelect: (modifiers: SelectionModifiers) => void;
};

/** Pixels around what is seen, so that the wheel and the Tab key find cards there. */
const NEAR = 400;

/** Far from sight it is an empty box: an account may have hundreds. */
export function UserAssetCard({ asset, isSelected, onSelect }: CardProps) {
  // The list item is what the hook observes, so it must stay in the page even when its children
  // don't.
  const [card, isNear] = useIsInView<HTMLLIElement>(NEAR);
  // Clicks inside a button, label or input bubble up to the list item too. Without this test,
  // pressing Delete would also select the card.
  const select = ({ target, shiftKey, ctrlKey, metaKey }: MouseEvent): void => {
    if (target instanceof Element && !target.closest('button, label, input')) onSelect({ shiftKey, ctrlKey, metaKey });
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard selects by the check box
    <li ref={card} className={css.card} data-selected={isSelected || undefined} onClick={select}>
      {isNear && (
        <>
          <Content asset={asset} />
          <div className={css.mark}>
            <CheckBox
              title="Select"
              aria-label={`Select media ${asset.name}`}
              checked={isSelected}
              readOnly
              onClick={({ shiftKey }) => onSelect({ toggle: true, shiftKey })}
            />
          </div>
        </>
      )}
    </li>
  );
}

const Content = memo(function Content({ asset }: Pick<CardProps, 'asset'>) {
  const shell = useShell();
  const uploads = useEngine(userUploads);
  const isVideo = isVideoAsset(asset);
  // Only turns true while mounted. A card that scrolls far away loses its content, and with it
  // this flag, so the film is judged afresh when it comes back.
  const [isDark, setDark] = useState(false);
  // The state is read at the click, so the warning tells of the layers and the background as they
  // are at that moment.
  const remove = (event: MouseEvent<HTMLElement>) => {
    const isShown = allLayers(shell.state).some(({ importedSource }) => importedSource === asset.url);
    const { mode, asset: behind } = shell.state.program.liveBackgroundSelection;
    // A remembered asset counts only in the user-video mode; in another mode it may still be set
    // but isn't what stands behind the words.
    const isBehind = mode === 'user-video' && behind?.key === asset.key;
    // With both warnings off the text is just the first part, as in "Delete clip.mp4"; each one
    // that applies is joined on after a full stop.
    const text = [
      `Delete ${asset.name}`,
      ...(isShown ? ['The layers that show it will be empty, on air too'] : []),
      ...(isBehind ? ['It is the Program background: a pattern takes its place at once'] : []),
    ].join('. ');
    // The wrapper returns a click handler, which is called at once with this event, so each click
    // asks with its own fresh text.
    return withDeleteConfirmation(() => void uploads.deleteUserAsset(asset), text)(event);
  };
  return (
    <>
      <Thumbnail src={asset.url} isVideo={isVideo} onDark={() => setDark(true)} />
      <div className={css.words}>
        <h3 title={asset.name}>{asset.name}</h3>
        <p>
          {isVideo ? 'Video' : 'Image'} / {formatByteSize(asset.size)}
        </p>
      </div>
      {isDark && (
        <div className={css.dark}>
          <Notice tone="warn">This film stays dark here. Save it as MP4 (H.264), and upload that.</Notice>
        </div>
      )}
      <div className={css.actions}>
        <Button onClick={() => shell.run(addAssetAsLayer, shell.account, asset)}>Add Layer</Button>
        <Button
          title="Apply to the Compositor’s selected layer"
          onClick={() => shell.run(applyAssetToSelectedLayer, asset)}
        >
          Apply
        </Button>
        {isVideo && (
          <Button
            title="Stands behind the words on Program at once"
            onClick={() => shell.run(setLiveVideoBackground, asset)}
          >
            Use as Live BG
          </Button>
        )}
        <Button icon tone="quiet" title="Delete" aria-label="Delete" onClick={remove}>
          <Icon of={Trash2} />
        </Button>
      </div>
    </>
  );
});
