import { Menu as Behaviour } from '@base-ui/react/menu';
import { Menubar } from '@base-ui/react/menubar';
import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, type ButtonProps } from './button.tsx';
import { Icon } from './icon.tsx';
import css from './menu.module.css';
import { useOwnBody } from './own-document.ts';

type MenuProps = Omit<ButtonProps, 'children'> & {
  /** What stands on the button that opens the menu. */
  readonly label: ReactNode;
  /** `MenuItem`s and `MenuLine`s. */
  readonly children: ReactNode;
};

/** A button that opens a menu; a button's own properties go to it. */
export function Menu({ label, children, ...button }: MenuProps) {
  const [body, anchor] = useOwnBody();
  return (
    <Behaviour.Root>
      <Behaviour.Trigger ref={anchor} render={<Button {...button} />}>
        {label}
        {!button.icon && <Icon of={ChevronDown} />}
      </Behaviour.Trigger>
      <Behaviour.Portal container={body}>
        <Behaviour.Positioner className={css.place} sideOffset={4} align="start">
          <Behaviour.Popup className={css.menu}>{children}</Behaviour.Popup>
        </Behaviour.Positioner>
      </Behaviour.Portal>
    </Behaviour.Root>
  );
}

/** A row of `MenuBarMenu`s: while one is open, the pointer and the arrow keys open its neighbours. */
export function MenuBar(props: { readonly 'aria-label': string; readonly children: ReactNode }) {
  return <Menubar {...props} className={css.bar} />;
}

type MenuBarMenuProps = Pick<MenuProps, 'label' | 'children'> & {
  /** It has gone from the screen. Where the focus goes then is the caller's to say. */
  readonly onClosed: () => void;
};

export function MenuBarMenu({ label, onClosed, children }: MenuBarMenuProps) {
  return (
    <Behaviour.Root onOpenChangeComplete={(open) => open || onClosed()}>
      <Behaviour.Trigger className={css.title}>{label}</Behaviour.Trigger>
      <Behaviour.Portal>
        <Behaviour.Positioner className={css.place} sideOffset={2} align="start">
          <Behaviour.Popup className={css.menu} finalFocus={false}>
            {children}
          </Behaviour.Popup>
        </Behaviour.Positioner>
      </Behaviour.Portal>
    </Behaviour.Root>
  );
}

type MenuItemProps = {
  readonly onClick: () => void;
  readonly disabled?: boolean;
  /** The key that does the same. */
  readonly keys?: string;
  readonly children: ReactNode;
};

export function MenuItem({ keys, children, ...rest }: MenuItemProps) {
  return (
    <Behaviour.Item {...rest} className={css.item}>
      {children}
      {keys && <span className={css.keys}>{keys}</span>}
    </Behaviour.Item>
  );
}

export function MenuLine() {
  return <Behaviour.Separator className={css.line} />;
}
