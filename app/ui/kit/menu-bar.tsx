import { Menu as Behaviour } from '@base-ui/react/menu';
import { Menubar } from '@base-ui/react/menubar';
import type { ReactNode } from 'react';
import css from './menu.module.css';

/** A row of `MenuBarMenu`s: while one is open, the pointer and the arrow keys open its neighbours. */
export function MenuBar(props: { readonly 'aria-label': string; readonly children: ReactNode }) {
  return <Menubar {...props} className={css.bar} />;
}

type MenuBarMenuProps = {
  readonly label: string;
  /** It has gone from the screen. Where the focus goes then is the caller's to say. */
  readonly onClosed?: () => void;
  /** `MenuItem`s and `MenuLine`s. */
  readonly children: ReactNode;
};

export function MenuBarMenu({ label, onClosed, children }: MenuBarMenuProps) {
  return (
    <Behaviour.Root onOpenChangeComplete={(open) => open || onClosed?.()}>
      <Behaviour.Trigger className={css.title}>{label}</Behaviour.Trigger>
      <Behaviour.Portal>
        <Behaviour.Positioner className={css.place} sideOffset={2} align="start">
          <Behaviour.Popup className={css.menu} finalFocus={!onClosed}>
            {children}
          </Behaviour.Popup>
        </Behaviour.Positioner>
      </Behaviour.Portal>
    </Behaviour.Root>
  );
}
