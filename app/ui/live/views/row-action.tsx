/*
 * Draws a quiet icon button for a row, with `verb` as its hover text and the fuller `name` for
 * screen readers, since the icon has no words.
 */
import type { LucideIcon } from 'lucide-react';
import { Button, type ButtonProps, Icon } from '../../kit/index.ts';

type RowActionProps = Pick<ButtonProps, 'onClick' | 'disabled'> & {
  readonly icon: LucideIcon;
  /** Its hover text. */
  readonly verb: string;
  /** With the row's name in it. */
  readonly name: string;
};

export function RowAction({ icon, verb, name, ...button }: RowActionProps) {
  return (
    <Button {...button} tone="quiet" icon aria-label={name} title={verb}>
      <Icon of={icon} />
    </Button>
  );
}
