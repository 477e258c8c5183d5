import type { ComponentProps } from 'react';
import { names } from './names.ts';
import css from './table.module.css';

type TableProps = Omit<ComponentProps<'table'>, 'className'> & {
  readonly columns: readonly string[];
  /** A class of the view's own, for the widths of its columns. */
  readonly layout?: string;
};

/** Rows of readings and fields; its heading stays in sight. A row is `aria-current` on air, `data-selected` when chosen. */
export function Table({ columns, layout, children, ...rest }: TableProps) {
  return (
    <table {...rest} className={names(css.table, layout)}>
      <thead>
        <tr>
          {columns.map((column) => (
            <th key={column} scope="col">
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
    </table>
  );
}
