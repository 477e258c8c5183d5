import { expect, test, vi } from 'vitest';
import { Signal } from './signal.ts';

test('a changed part leaves the others as they are, and only news is told', () => {
  const [rows, heard] = [[{ id: 'a' }], vi.fn()];
  const form = new Signal<{ name: string; rows: readonly { id: string }[] }>({ name: 'Hall', rows });
  form.subscribe(heard);
  form.change({ rows: [{ id: 'a' }] });
  expect(heard).not.toHaveBeenCalled();
  form.change({ name: 'Chapel', rows: [{ id: 'a' }] });
  expect(heard).toHaveBeenCalledOnce();
  expect(form.get()).toEqual({ name: 'Chapel', rows });
  expect(form.get().rows).toBe(rows);
});
