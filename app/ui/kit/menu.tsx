import { Menu as Behaviour } from '@base-ui/react/menu';
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { Button, type ButtonProps } from './button.tsx';
import { Icon } from './icon.tsx';
import css from './menu.module.css';
import { names } from './names.ts';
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

type PointerMenuProps = {
  /** What holds it, in the window where it was asked for, and the pointer's place in that window. */
  readonly container: HTMLElement;
  readonly x: number;
  readonly y: number;
  /** What lies under the pointer. */
  readonly label: string;
  readonly detail?: string;
  readonly onClose: () => void;
  readonly children: ReactNode;
};

const walkingKeys = ['ArrowDown', 'ArrowUp', 'Home', 'End', 'Enter', ' '];

/** The menu of a right-click. It stands at the pointer, or as near to it as the window allows. */
export function PointerMenu({ container, x, y, label, detail, onClose, children }: PointerMenuProps) {
  const page = container.ownerDocument;
  const anchor = useMemo(
    () => ({ contextElement: page.body, getBoundingClientRect: () => new DOMRect(x + 2, y + 2) }),
    [page, x, y],
  );
  useEffect(() => {
    const view = page.defaultView;
    const endings = ['resize', 'blur', 'pagehide'];
    for (const ending of endings) view?.addEventListener(ending, onClose);
    return () => {
      for (const ending of endings) view?.removeEventListener(ending, onClose);
    };
  }, [page, onClose]);

  return (
    <Behaviour.Root
      open
      modal={false}
      onOpenChange={(open, { reason }) => open || reason === 'trigger-hover' || onClose()}
    >
      <Behaviour.Portal container={container}>
        <Behaviour.Positioner
          className={css.place}
          anchor={anchor}
          positionMethod="fixed"
          align="start"
          collisionPadding={8}
          collisionAvoidance={{ side: 'shift', align: 'shift' }}
        >
          <Behaviour.Popup
            className={names(css.menu, css.atPointer)}
            aria-label={label}
            onKeyDown={({ key }) => walkingKeys.includes(key) || onClose()}
            onClick={(click) => click.stopPropagation()}
            onContextMenu={(click) => {
              click.preventDefault();
              click.stopPropagation();
            }}
          >
            <MenuNote title={label}>{detail}</MenuNote>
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
  /** It takes something away. */
  readonly danger?: boolean;
  /** The key that does the same. */
  readonly keys?: string;
  readonly children: ReactNode;
};

export function MenuItem({ keys, danger, children, ...rest }: MenuItemProps) {
  return (
    <Behaviour.Item {...rest} className={names(css.item, danger && css.danger)}>
      {children}
      {keys && <span className={css.keys}>{keys}</span>}
    </Behaviour.Item>
  );
}

export function MenuLine() {
  return <Behaviour.Separator className={css.line} />;
}

/** Stands first, and tells what the entries are about. */
export function MenuNote({ title, children }: { readonly title: string; readonly children?: ReactNode }) {
  return (
    <div className={css.about}>
      <strong>{title}</strong>
      {children && <p>{children}</p>}
    </div>
  );
}
