import { Fragment, useEffect, useRef, useState } from 'react';
import { applicationMenu, type MenuCommand, type MenuEntry } from '../../../shared/application-menu.ts';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { MenuBar, MenuBarMenu, MenuItem, MenuLine } from '../../kit/index.ts';
import css from './application-menu.module.css';

const menus: readonly (readonly [string, readonly MenuEntry[]])[] = Object.entries(applicationMenu);

const IN_MENUS = '[role="menubar"], [role="menu"], [data-base-ui-focus-guard]';

/** The program's menus, in the top left corner of its window. Like a system's own, they give the focus back before they act. */
export function ApplicationMenu({ bridge }: { readonly bridge: DesktopBridge }) {
  const [problem, setProblem] = useState('');
  /** Where the operator worked before reaching for a menu. */
  const workplace = useRef<HTMLElement>(null);
  const chosen = useRef<MenuCommand>(null);

  useEffect(() => {
    const note = ({ type, target }: Event) => {
      if (!(target instanceof HTMLElement) || target.closest(IN_MENUS)) return;
      // A press on nothing in particular takes the focus away; one on a control gives it back at once.
      workplace.current = type === 'focusin' || target === document.activeElement ? target : null;
    };
    const listening = new AbortController();
    const { signal } = listening;
    for (const type of ['focusin', 'pointerdown']) addEventListener(type, note, { capture: true, signal });
    return () => listening.abort();
  }, []);

  function finish(): void {
    const command = chosen.current;
    chosen.current = null;
    // The pointer has gone on to the next menu.
    if (!command && document.querySelector('[role="menubar"] [data-popup-open]')) return;
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && activeElement.closest(IN_MENUS)) activeElement.blur();
    if (document.activeElement === document.body) workplace.current?.focus({ preventScroll: true });
    if (!command) return;
    setProblem('');
    bridge.menu(command).catch((refusal: Error) => setProblem(refusal.message));
  }

  const choose = (command: MenuCommand) => () => {
    chosen.current = command;
  };

  return (
    <div className={css.strip}>
      <MenuBar aria-label="Program menus">
        {menus.map(([title, entries]) => (
          <MenuBarMenu key={title} label={title} onClosed={finish}>
            {entries.map(({ command, label, keys, isApart }) => (
              <Fragment key={command}>
                {isApart && <MenuLine />}
                <MenuItem keys={keys} onClick={choose(command)}>
                  {label}
                </MenuItem>
              </Fragment>
            ))}
          </MenuBarMenu>
        ))}
      </MenuBar>
      <output className={css.problem}>{problem}</output>
    </div>
  );
}
