import type { ReactNode } from 'react';
import css from './page.module.css';

const everywhere = { rest: {}, hover: {}, active: {}, focus: {}, disabled: { disabled: true } };

/** What each state gives to a control. `hover`, `active` and `focus` come from `show-states.ts`. */
export const states = {
  button: { ...everywhere, pressed: { pressed: true }, busy: { busy: true } },
  field: { ...everywhere, error: { 'aria-invalid': true } },
} as const;

type StatesProps<Props> = {
  readonly of: Readonly<Record<string, Props>>;
  /** What a row shows, and the control in it. */
  readonly rows: Readonly<Record<string, (state: Props) => ReactNode>>;
};

/** A table of controls: a row each, a column for every state. */
export function States<Props>({ of, rows }: StatesProps<Props>) {
  const columns = Object.entries(of);
  return (
    <table className={css.states}>
      <thead>
        <tr>
          <td />
          {columns.map(([name]) => (
            <th key={name} scope="col">
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {Object.entries(rows).map(([row, draw]) => (
          <tr key={row}>
            <th scope="row">{row}</th>
            {columns.map(([name, state]) => (
              <td key={name} data-show={name}>
                {draw(state)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
