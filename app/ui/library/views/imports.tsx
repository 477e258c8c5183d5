/*
 * Draws the panel through which content enters the library: file imports, the plugins already
 * imported, the optional content packs, and a fold of buttons that fire scene macros. Plugins and
 * packs are read from the library state through selectors, and the buttons only run operations, so
 * a card changes when the state does. The packs and the macros themselves come from fixed lists in
 * the models.
 */
import { Badge, Button, Column, Disclosure, Row, withDeleteConfirmation } from '../../kit/index.ts';
import { sceneMacros } from '../../queue/model/layer-stack.ts';
import { fireSceneMacro } from '../../queue/operations/layer-stack.ts';
import { LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { isIncluded, type SongPack } from '../model/song-pack.ts';
import { songPackCatalog } from '../model/song-pack-catalog.ts';
import { addContentPack, removeContentPack } from '../operations/content-packs.ts';
import { ImportButton } from './import-button.tsx';
import css from './library.module.css';

export function Imports() {
  const shell = useShell();
  const plugins = useSelected(({ library }) => library.pluginImports);
  return (
    <WindowPanel
      id="library-imports"
      label="Imports"
      aria-label="Imports"
      overline="Imports"
      title="Songs + Plugins"
      style={{ flex: '2 1 220px' }}
    >
      <Row wrap>
        <ImportButton kind="songs" />
        <ImportButton kind="plugin" />
        <Badge>{plugins.length} plugins</Badge>
      </Row>
      <div className={css.scrolling}>
        {plugins.map(({ id, name, kind, detail }) => (
          <div key={id} className={css.card}>
            <h3 className={css.cardTitle}>{name}</h3>
            <p className={css.muted}>
              {kind} / {detail}
            </p>
          </div>
        ))}
        <Column role="group" aria-label="Optional library content packs">
          {songPackCatalog.map((pack) => (
            <PackCard key={pack.id} pack={pack} />
          ))}
        </Column>
      </div>
      <Disclosure title="Scene macros" state="On air at once">
        <Column>
          {sceneMacros.map((macro) => (
            <Button key={macro.label} tone="air" onClick={() => shell.run(fireSceneMacro, macro)}>
              {macro.label}
            </Button>
          ))}
        </Column>
      </Disclosure>
    </WindowPanel>
  );
}

/**
 * Both operations are prepared on every render, because hooks may not be called conditionally; the
 * one button then picks between them by `included`. The pack's caution is shown only until the
 * pack is included.
 */
function PackCard({ pack }: { readonly pack: SongPack }) {
  const { account } = useShell();
  // Worked out from the library rather than remembered in the card, so the button stays right
  // whichever way the pack came or went.
  const included = useSelected(({ library }) => isIncluded(pack, library));
  const add = useRun(addContentPack, pack);
  // Only removal goes through a confirmation, which names the pack; adding runs at once.
  const remove = withDeleteConfirmation(useRun(removeContentPack, pack), `Remove content pack: ${pack.name}`);
  // Only the wording depends on the account: both labels run the same `addContentPack`.
  const include = account.id === LOCAL_ADMIN_ID ? 'Install Copy' : 'Include';
  return (
    <article className={css.card} aria-label={pack.name} title={`${pack.description}\n${pack.sourceNote}`}>
      <Row>
        <h3 className={css.cardTitle}>{pack.name}</h3>
        <Button onClick={included ? remove : add}>{included ? 'Remove' : include}</Button>
      </Row>
      <p className={css.muted}>
        {pack.items.length} songs / {pack.folder}
      </p>
      {pack.caution && !included && <p className={css.muted}>{pack.caution}</p>}
    </article>
  );
}
