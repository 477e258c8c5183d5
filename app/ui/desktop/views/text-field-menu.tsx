/*
 * Remembers where a right-click fell and on which field, and draws the Edit entries there until
 * one is chosen or the menu closes. That click is the only state: without it nothing is drawn.
 */
import { Fragment, useCallback, useEffect, useState } from 'react';
import { applicationMenu, type MenuCommand, type MenuEntry } from '../../../shared/application-menu.ts';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { MenuItem, MenuLine, PointerMenu, popupPlaceOf } from '../../kit/index.ts';
import { hasNativeMenu } from '../../shell/engine/controls.ts';

const entries: readonly MenuEntry[] = applicationMenu.Edit;

type Click = { readonly field: HTMLElement; readonly x: number; readonly y: number };

/** The browser shows no menu of its own in our windows, so a right-click on words that can be typed opens the Edit menu. */
export function TextFieldMenu({ bridge }: { readonly bridge: DesktopBridge }) {
  const [click, setClick] = useState<Click>();
  const close = useCallback(() => setClick(undefined), []);

  useEffect(() => {
    const open = (event: MouseEvent) => {
      const { target: field, clientX: x, clientY: y } = event;
      // What is turned away here keeps the event's default action, as preventDefault comes after.
      if (!(field instanceof HTMLElement) || !hasNativeMenu(field) || field.matches('a')) return;
      event.preventDefault();
      setClick({ field, x, y });
    };
    // Caught on the way down, before handlers deeper in the page. The removal must pass the same
    // true, or the listener would stay.
    addEventListener('contextmenu', open, true);
    return () => removeEventListener('contextmenu', open, true);
  }, []);

  if (!click) return null;
  const { field, x, y } = click;
  const choose = (command: MenuCommand) => () => {
    close();
    // The field has the focus again before the command goes out, and the page doesn't jump.
    field.focus({ preventScroll: true });
    bridge.menu(command).catch(console.error);
  };
  // A right-click elsewhere changes the key, so the menu is mounted anew at that point.
  return (
    <PointerMenu key={`${x} ${y}`} container={popupPlaceOf(field)} x={x} y={y} label="Edit" onClose={close}>
      {entries.map(({ command, label, keys, isApart }) => (
        <Fragment key={command}>
          {isApart && <MenuLine />}
          <MenuItem keys={keys} onClick={choose(command)}>
            {label}
          </MenuItem>
        </Fragment>
      ))}
    </PointerMenu>
  );
}
