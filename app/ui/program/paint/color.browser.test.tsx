import { flushSync } from 'react-dom';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Signal } from '../../shell/signal.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { draw } from '../../testing/draw.ts';
import { onColorTrouble } from '../../video/engine/color-trouble.ts';
import { treatmentShop } from '../../video/engine/treatment-shop.ts';
import { masterEffectCatalog } from '../../video/model/effect-catalog.ts';
import { chainOf, graded, keyedCamera, mastered, swappingLut } from '../gallery/color-scenes.ts';
import { composed, ground } from '../gallery/scenes.ts';
import type { MasterEffects } from '../model/effects.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { ProgramState } from '../model/program-state.ts';
import { Stage } from '../stage/stage.tsx';
import { ProgramPainter } from './program-painter.ts';

const [width, height] = [320, 180];
afterEach(() => void vi.restoreAllMocks());

function newContext() {
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  return context;
}

function stream() {
  const context = newContext();
  const painter = new ProgramPainter(`stream ${Math.random()}`);
  onTestFinished(() => painter.close());
  return {
    colorAt(output: ProgramState, x = 0.5, y = 0.5): number[] {
      painter.drawProgramOutput(context, output, Date.now());
      return [...context.getImageData(width * x, height * y, 1, 1).data.slice(0, 3)];
    },
    pixels(output: ProgramState, now: number): Uint8ClampedArray {
      painter.drawProgramOutput(context, output, now);
      return context.getImageData(0, 0, width, height).data;
    },
  };
}

const near = (...color: number[]) => color.map((level) => expect.closeTo(level, -1));
const flat = (color: string, change?: Partial<CompositeLayer>) =>
  ground({
    importedMediaType: 'image',
    importedSource: `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="16" height="9"><path d="M0 0H16V9H0Z" fill="${color}"/></svg>`)}`,
    ...change,
  });
const brick = flat('#603010');
const exposed = (exposure: number): Partial<MasterEffects> => ({
  colorLayers: [{ id: 'a', name: '', enabled: true, kind: 'grade', colorGrade: graded({ exposure }) }],
});
const nextFrame = () => new Promise(requestAnimationFrame);

test('the key is measured before table and grade, which reach the person once', async () => {
  const { colorAt } = stream();
  const camera = { ...keyedCamera, captureLut: swappingLut, colorGrade: graded({ exposure: -1 }) };
  const output = composed([brick, camera]);
  await expect.poll(() => colorAt(output, 0.5, 0.42)).toEqual(near(70, 86, 112));
  expect(colorAt(output, 0.3, 0.3)).toEqual(near(96, 48, 16));
});

test('a new camera is never seen before its key', async () => {
  const { colorAt } = stream();
  const output = composed([brick, keyedCamera]);
  while ((colorAt(output, 0.5, 0.42)[0] ?? 0) < 200) {
    expect(colorAt(output, 0.3, 0.3)[1]).toBeLessThan(100);
    await nextFrame();
  }
});

test.each([
  ['a layer', (exposure: number) => composed([{ ...brick, colorGrade: graded({ exposure }) }])],
  ['the master', (exposure: number) => mastered(exposed(exposure), [brick])],
])('a drag on the grade of %s never shows the plain picture, and ends at its last value', async (_, outputAt) => {
  const { colorAt } = stream();
  await expect.poll(() => colorAt(outputAt(0.5))[0]).toBeCloseTo(136, -1);
  const linked = vi.spyOn(WebGL2RenderingContext.prototype, 'linkProgram');
  for (let exposure = 0.5; exposure < 1; exposure += 0.02) {
    expect(colorAt(outputAt(exposure))[0]).toBeGreaterThan(130);
    await nextFrame();
  }
  await expect.poll(() => colorAt(outputAt(1))).toEqual(near(192, 96, 32));
  expect(linked).not.toHaveBeenCalled();
});

test('a still picture is colored once, however often its effects arrive anew', async () => {
  const { colorAt } = stream();
  const output = mastered({ ...exposed(1), items: chainOf('mono') }, [brick]);
  await expect.poll(() => colorAt(output)).toEqual(near(112, 112, 112));
  const passes = vi.spyOn(treatmentShop, 'treat');
  for (let frame = 0; frame < 20; frame += 1) {
    colorAt(structuredClone(output));
    await nextFrame();
  }
  expect(passes).not.toHaveBeenCalled();
});

test.each([
  ['a master pass', () => mastered(exposed(1.1), [brick]), 0.5, [96, 48, 16]],
  ['a key', () => composed([brick, keyedCamera]), 0.3, [32, 192, 68]],
])('%s that fails shows the original, tells the console, and rests', async (_, outputOf, place, original) => {
  const passes = vi.spyOn(treatmentShop, 'treat').mockRejectedValue(new Error('no memory'));
  const told: string[] = [];
  onTestFinished(onColorTrouble(({ sentence }) => told.push(sentence)));
  const { colorAt } = stream();
  const output = outputOf();
  await expect.poll(() => colorAt(output, place, place)).toEqual(near(...original));
  await expect.poll(() => told).toContain('Video processing unavailable / original video retained');
  for (let frame = 0; frame < 10; frame += 1) await nextFrame().then(() => colorAt(output));
  expect(passes).toHaveBeenCalledOnce();
});

test('each of the effects changes the picture and leaves no hole in it', async () => {
  const plain = stream();
  await expect.poll(() => plain.colorAt(mastered({}), 0.5, 0.02)[2]).toBeGreaterThan(50);
  const before = plain.pixels(mastered({}), 0);
  for (const { kind } of masterEffectCatalog) {
    const after = stream().pixels(mastered({ items: chainOf(kind) }), 1000);
    const changed = after.filter((level, at) => Math.abs(level - (before[at] ?? 0)) > 3).length;
    expect(changed, kind).toBeGreaterThan(300);
    expect(new Set(after).size, kind).toBeGreaterThan(1);
    expect(
      after.every((level, at) => at % 4 < 3 || level === 255),
      kind,
    ).toBe(true);
  }
});

test('a glitch changes with the wall clock, and is the same in every window', () => {
  const output = mastered({ items: chainOf('glitch') });
  const at = (now: number) =>
    stream()
      .pixels(output, 1_800_000_000_000 + now)
      .join();
  expect(at(10) === at(40)).toBe(true);
  expect(at(10) === at(1010)).toBe(false);
});

function Screen({ program }: { readonly program: Signal<ProgramState> }) {
  return <Stage program={useSignal(program)} />;
}

test('a blackout stays black under Invert, on a stage and in the stream', async () => {
  await page.viewport(width, height);
  const inverted = mastered({ items: chainOf('invert') }, [brick]);
  const program = new Signal(inverted);
  draw(
    <div style={{ position: 'fixed', inset: 0 }}>
      <Screen program={program} />
    </div>,
  );
  const onStage = () => {
    const cover = document.querySelector<HTMLCanvasElement>('canvas[data-covers]');
    return [...(cover?.getContext('2d')?.getImageData(9, 9, 1, 1).data ?? [])];
  };
  const { colorAt } = stream();
  await expect.poll(onStage).toEqual(near(159, 207, 239, 255));
  await expect.poll(() => colorAt(inverted)).toEqual(near(159, 207, 239));
  flushSync(() => program.set({ ...inverted, blackout: true }));
  expect(onStage()).toEqual([0, 0, 0, 255]);
  expect(colorAt(program.get())).toEqual([0, 0, 0]);
});
