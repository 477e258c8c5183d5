/*
 * Draws a strip whose chosen tab is held by the caller: a press only reports an id through
 * `onValue`, and the strip moves once `value` comes back changed.
 */
import { Tabs as Behaviour } from '@base-ui/react/tabs';
import type { ReactNode } from 'react';
import css from './tabs.module.css';

type TabsProps<Id extends string> = {
  readonly 'aria-label': string;
  /**
   * The id is both the React key and the tab's value, so no two tabs may share one.
   */
  readonly tabs: readonly { readonly id: Id; readonly label: ReactNode; readonly disabled?: boolean }[];
  readonly value: Id;
  readonly onValue: (id: Id) => void;
};

/** A strip of tabs. What the chosen one shows stands wherever the view puts it. */
export function Tabs<Id extends string>({ tabs, value, onValue, ...rest }: TabsProps<Id>) {
  return (
    <Behaviour.Root value={value} onValueChange={(id: Id) => onValue(id)}>
      <Behaviour.List {...rest} className={css.tabs}>
        {tabs.map(({ id, label, disabled }) => (
          <Behaviour.Tab key={id} value={id} disabled={disabled} className={css.tab}>
            {label}
          </Behaviour.Tab>
        ))}
      </Behaviour.List>
    </Behaviour.Root>
  );
}
