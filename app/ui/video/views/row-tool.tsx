import type { LucideIcon } from 'lucide-react';
import { Button, type ButtonProps, Icon } from '../../kit/index.ts';

type RowToolProps = Pick<ButtonProps, 'disabled' | 'onClick'> & { readonly of: LucideIcon; readonly name: string };

/** Moves, copies or removes a row of a chain or a stack. */
export function RowTool({ of, name, ...button }: RowToolProps) {
  return (
    <Button {...button} tone="quiet" icon aria-label={name} title={name}>
      <Icon of={of} />
    </Button>
  );
}
