import type { ComponentProps } from 'react';
import { ListRow, Switch } from '../../kit/index.ts';

type LayerRowProps = Omit<ComponentProps<typeof ListRow>, 'title' | 'check' | 'reading' | 'onToggle'> & {
  readonly layer: { readonly name: string; readonly enabled: boolean; readonly opacity: number };
  readonly onToggle: () => void;
};

/** A layer of any of the stacks: its switch, its name and how much of it shows. */
export function LayerRow({ layer: { name, enabled, opacity }, onToggle, ...row }: LayerRowProps) {
  return (
    <ListRow
      {...row}
      title={name}
      check={<Switch aria-label={`Toggle ${name}`} checked={enabled} onChange={onToggle} />}
      reading={`${Math.round(opacity)}%`}
    />
  );
}
