import type { ComponentProps } from 'react';
import { Column, Disclosure } from '../../../kit/index.ts';

/** Open until the operator folds it away; it stays as he left it from layer to layer. */
export function Section({ children, ...drawer }: ComponentProps<typeof Disclosure>) {
  return (
    <Disclosure open {...drawer}>
      <Column gap={8}>{children}</Column>
    </Disclosure>
  );
}
