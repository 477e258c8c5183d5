/*
 * Lays out the whole kit on one page: a legend of colours on top, and below it three columns of
 * panels that the neighbouring modules draw. It takes no props and holds no state; panels that
 * need some keep their own, so they can be moved between columns freely.
 */
import { Column, Row } from '../index.ts';
import { Buttons, Fields } from './controls.tsx';
import { Drawers, Rows, Tables, Tiles } from './lists.tsx';
import css from './page.module.css';
import { Popups, Signs } from './signs.tsx';
import { Rulers, SoundControls } from './sound.tsx';

/**
 * Caption to CSS custom property, shown in this order. `room` becomes a swatch with the background
 * `var(--bg)`. A property that no style sheet defines leaves its swatch without a colour, and
 * since the property is also the React key, it may stand here only once.
 */
const colors = {
  room: '--bg',
  panel: '--surface-1',
  control: '--surface-2',
  hover: '--surface-3',
  toggled: '--surface-4',
  line: '--line',
  edge: '--line-strong',
  field: '--field-edge',
  text: '--text',
  muted: '--text-muted',
  faint: '--text-faint',
  'on air': '--program',
  next: '--preview',
  chosen: '--accent',
  warning: '--warn',
};

/** Every control in every state, to look at before adding one. */
export function KitPage() {
  return (
    <main className={css.page}>
      <Row gap={24}>
        <h1>The kit</h1>
        <ul className={css.colors}>
          {Object.entries(colors).map(([name, token]) => (
            <li key={token}>
              <span style={{ background: `var(${token})` }} />
              {name}
            </li>
          ))}
        </ul>
      </Row>
      <div className={css.columns}>
        <Column gap={10}>
          <Buttons />
          <Fields />
          <SoundControls />
          <Rulers />
        </Column>
        <Column gap={10}>
          <Rows />
          <Tiles />
          <Tables />
        </Column>
        <Column gap={10}>
          <Drawers />
          <Signs />
          <Popups />
        </Column>
      </div>
    </main>
  );
}
