import { expect, test, vi } from 'vitest';
import { MidiDispatchChain } from './midi-dispatch-chain.ts';

test('the first who consumes a message ends its pass, and nobody hears it twice', () => {
  const chain = new MidiDispatchChain();
  const heard: string[] = [];
  const hearing = (name: string, consumes: boolean) => () => heard.push(name) > 0 && consumes;
  chain.addMidiListener(hearing('lights', true));
  chain.addMidiListener(hearing('keyboard', true));
  chain.setMidiMapper(hearing('mapper', false));
  const event = { data: [0xb0, 7, 1] };
  expect([chain.dispatchMidiMessage(event, 'a', 'A'), chain.dispatchMidiMessage(event, 'a', 'A')]).toEqual([
    true,
    true,
  ]);
  expect(heard).toEqual(['mapper', 'lights']);
});

test('a capture has every message alone, whatever it answers, until another takes over', () => {
  const chain = new MidiDispatchChain();
  const [listener, cancelFirst] = [vi.fn(() => true), vi.fn()];
  chain.addMidiListener(listener);
  const removeFirst = chain.captureMidi(() => true, cancelFirst);
  const removeSecond = chain.captureMidi(() => false, vi.fn());
  removeFirst();
  expect(chain.dispatchMidiMessage({ data: [] }, 'a', 'A')).toBe(false);
  expect([listener.mock.calls.length, cancelFirst.mock.calls.length]).toEqual([0, 1]);
  removeSecond();
  expect(chain.dispatchMidiMessage({ data: [] }, 'a', 'A')).toBe(true);
});
