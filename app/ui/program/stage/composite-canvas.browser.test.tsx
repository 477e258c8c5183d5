import { expect, onTestFinished, test } from 'vitest';
import { draw } from '../../testing/draw.ts';
import { composed, kinds } from '../gallery/scenes.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { CompositeCanvas } from './composite-canvas.tsx';
import { Stage } from './stage.tsx';

const title: CompositeLayer = {
  ...kinds['animated-title'],
  id: 'title',
  x: 0,
  y: 0,
  keyframes: [
    { id: 'a', parameter: 'x', time: 0, value: 0 },
    { id: 'b', parameter: 'x', time: 10, value: 20 },
  ],
};
const clock: CompositeLayer = { ...kinds.countdown, id: 'clock', timer: undefined };

/** A stage of 960 x 540 at five seconds, whose layers change as they are pulled. */
function open(editable = true) {
  let layers: readonly CompositeLayer[] = [title, clock];
  let selected = 'clock';
  const view = () => (
    <div style={{ position: 'fixed', inset: 0, width: 960, height: 540 }}>
      <CompositeCanvas
        layers={layers}
        currentTime={5}
        playing={false}
        editable={editable}
        selectedLayerId={selected}
        onSelectLayer={(id) => {
          selected = id;
          show(view());
        }}
        onTransformLayer={(id, patch) => {
          layers = layers.map((layer) => (layer.id === id ? { ...layer, ...patch } : layer));
          show(view());
        }}
      />
    </div>
  );
  const show = draw(view());
  return { layer: (id: string) => layers.find((layer) => layer.id === id), selected: () => selected };
}

const pointer = (target: EventTarget | null, type: string, x: number, y: number, more: PointerEventInit = {}): void => {
  const init = { bubbles: true, cancelable: true, pointerId: 1, clientX: x, clientY: y, ...more };
  target?.dispatchEvent(new PointerEvent(type, init));
};
const find = (selector: string): Element | null => document.querySelector(selector);

test('a pull moves a layer with its whole animation, and Escape gives it back', () => {
  const { layer, selected } = open();
  pointer(find('[data-layer=title]'), 'pointerdown', 400, 300);
  expect(selected()).toBe('title');
  pointer(window, 'pointermove', 496, 246);
  expect(layer('title')).toMatchObject({ x: expect.closeTo(10), y: expect.closeTo(-10) });
  expect(layer('title')?.keyframes?.map(({ value }) => value)).toEqual([expect.closeTo(10), expect.closeTo(30)]);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(layer('title')).toMatchObject({ x: 0, y: 0, keyframes: title.keyframes });
  pointer(window, 'pointermove', 600, 246);
  expect(layer('title')?.x).toBe(0);
});

test('another window ends a pull where it is, and another pointer ends the first one', () => {
  const { layer } = open();
  pointer(find('[data-layer=title]'), 'pointerdown', 400, 300);
  pointer(window, 'pointermove', 496, 300);
  window.dispatchEvent(new Event('blur'));
  pointer(window, 'pointermove', 700, 300);
  expect(layer('title')?.x).toBeCloseTo(10);

  pointer(find('[data-layer=title]'), 'pointerdown', 400, 300);
  pointer(find('[data-layer=clock]'), 'pointerdown', 400, 300, { pointerId: 2 });
  pointer(window, 'pointermove', 496, 300);
  expect(layer('title')?.x).toBeCloseTo(10);
  pointer(window, 'pointerup', 496, 300, { pointerId: 2 });
  expect(layer('clock')?.x).toBeCloseTo(10);
});

test('a corner gives a clock more room, and scales it with Shift', () => {
  const { layer } = open();
  const corner = () => find('[data-corner=nw]');
  pointer(corner(), 'pointerdown', 172, 210);
  pointer(window, 'pointerup', 76, 156);
  expect(layer('clock')?.timer).toMatchObject({ widthPercent: 84, heightPercent: 42 });
  expect(layer('clock')?.scale).toBe(100);
  pointer(corner(), 'pointerdown', 172, 210);
  pointer(window, 'pointerup', 0, 0, { shiftKey: true });
  expect(layer('clock')?.scale).toBeGreaterThan(100);
});

test('Escape gives a clock its box back, also one that had no settings', () => {
  const { layer } = open();
  pointer(find('[data-corner=nw]'), 'pointerdown', 172, 210);
  pointer(window, 'pointermove', 76, 156);
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(layer('clock')).toEqual(clock);
});

test('a layer follows the pointer on a monitor too, whatever room is left around the picture', () => {
  const patches: unknown[] = [];
  const editing = { onSelectLayer: () => {}, onTransformLayer: (...patch: unknown[]) => patches.push(patch) };
  draw(
    <div style={{ position: 'fixed', inset: 0, width: 960, height: 800 }}>
      <Stage program={composed([clock])} editing={editing} />
    </div>,
  );
  pointer(find('[data-layer=clock]'), 'pointerdown', 400, 400);
  pointer(window, 'pointerup', 496, 454);
  expect(patches).toEqual([['clock', { x: expect.closeTo(10), y: expect.closeTo(10) }]]);
});

test('nothing can be taken hold of on a stage that is only looked at', () => {
  const { selected } = open(false);
  onTestFinished(() => expect(selected()).toBe('clock'));
  expect(find('[data-layer]')).toBeNull();
});
