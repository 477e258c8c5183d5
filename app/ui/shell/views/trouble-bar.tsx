/*
 * Shows one list of standing troubles in three ways: a menu under their count, a row, and news for
 * a screen reader. Presses go through `useLead`, which finds the tab of the trouble's workspace,
 * brings the panel into sight and then runs the place's own `open`. The sentence is the key in
 * both lists and marks what was already told, so two standing troubles should not share one.
 */
import { CircleAlert, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { Icon, Menu, MenuItem } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { tellCutWords } from '../../kit/tell-cut-words.ts';
import { troubles } from '../engine/troubles.ts';
import { workspaceTabs } from '../engine/workspace-tabs.ts';
import type { Place, Trouble } from '../model/trouble.ts';
import { openPlace } from '../operations/workspace.ts';
import { showPanel } from './show-panel.ts';
import css from './trouble-bar.module.css';
import { useEngine } from './use-engine.ts';
import { useShell } from './use-shell.ts';
import { useSignal } from './use-signal.ts';

/** Names what is broken, whichever workspace is in front. A press leads to where it is mended. */
export function TroubleBar() {
  const standing = useSignal(useEngine(troubles).standing);
  const lead = useLead();
  return (
    <section className={names(css.bar, standing.length > 0 && css.troubled)} aria-label="Troubles">
      {standing.length === 0 ? (
        <span className={css.none}>No troubles</span>
      ) : (
        <Menu tone="quiet" label={`${standing.length} ${standing.length === 1 ? 'trouble' : 'troubles'}`}>
          {standing.map((trouble) => (
            <MenuItem key={trouble.sentence} onClick={() => lead(trouble.place)}>
              <Words of={trouble} />
            </MenuItem>
          ))}
        </Menu>
      )}
      <ul className={css.list}>
        {standing.map((trouble) => (
          <li key={trouble.sentence}>
            {trouble.place ? (
              <button type="button" className={css.trouble} onClick={() => lead(trouble.place)}>
                <Words of={trouble} />
              </button>
            ) : (
              <div className={css.trouble}>
                <Words of={trouble} />
              </div>
            )}
          </li>
        ))}
      </ul>
      <News of={standing} />
    </section>
  );
}

function Words({ of: { sentence, tone } }: { readonly of: Trouble }) {
  return (
    <span className={names(css.words, css[tone])}>
      <Icon of={tone === 'error' ? CircleAlert : TriangleAlert} />
      <span onPointerEnter={tellCutWords}>{sentence}</span>
    </span>
  );
}

/** For a screen reader, which would otherwise hear of those that end too, and of none that the bar has no room for. */
function News({ of: standing }: { readonly of: readonly Trouble[] }) {
  const [told, setTold] = useState<{ readonly standing: readonly Trouble[]; readonly news: string }>();
  // State set while rendering makes React render again at once, and then the arrays match and it
  // stops. This needs `standing` to stay the same array while nothing changes.
  if (told?.standing !== standing) {
    // At first nothing has been told, so the set is empty and whatever stands counts as news.
    const known = new Set(told?.standing.map(({ sentence }) => sentence));
    const news = standing.filter(({ sentence }) => !known.has(sentence)).map(({ sentence }) => sentence);
    // If A and B were known and now B and C stand, the news is C. If A merely ends, the news is
    // empty.
    setTold({ standing, news: news.join('. ') });
  }
  return (
    <p role="status" className={css.news}>
      {told?.news}
    </p>
  );
}

function useLead() {
  const shell = useShell();
  const { tabs } = useEngine(workspaceTabs);
  return (place: Place | undefined) => {
    const tab = tabs.find(({ id }) => id === place?.workspace)?.tab;
    // A trouble without a place, or with a workspace that has no tab, leads nowhere.
    if (!place || !tab) return;
    showPanel(place.panel ?? '', () => shell.run(openPlace, place, tab));
    // Comes after `showPanel`, which has already flushed the change of workspace to the page.
    place.open?.();
  };
}
