import { expect, test, vi } from 'vitest';
import type { ProjectMidiBinding } from '../model/mapping-file.ts';
import { MidiParameterRegistry, type StableMidiParameter } from './midi-parameter-registry.ts';

const knob: ProjectMidiBinding = { parameter: 'dmx.byte', device: 'desk', channel: 1, kind: 'cc', number: 7 };

function open(own: Partial<StableMidiParameter> = {}) {
  const registry = new MidiParameterRegistry();
  const apply = vi.fn();
  const parameter: StableMidiParameter = {
    ...{ id: 'dmx.byte', workspace: 'lighting', kind: 'continuous', label: 'Byte', min: 0, max: 255 },
    ...{ enabled: () => true, apply, ...own },
  };
  const remove = registry.register(parameter);
  registry.enable(true);
  const play = (value: number, binding = knob) =>
    registry.route({ ...binding, value }, [binding]).map(({ result }) => result);
  return { registry, parameter, remove, apply, play };
}

test('a level follows its exact input, and only while the registry is enabled', () => {
  const { registry, apply, play } = open();
  expect(registry.route({ ...knob, channel: 2, value: 1 }, [knob])).toEqual([]);
  expect([play(127), play(0)]).toEqual([['applied'], ['applied']]);
  expect(() => play(128)).toThrow('Invalid MIDI value');
  expect(() => registry.route({ ...knob, value: 1 }, [knob, knob])).toThrow('Duplicate MIDI binding');
  registry.reset();
  expect(play(64)).toEqual([]);
  expect(apply.mock.calls).toEqual([[255], [0]]);
});

test.each([
  ['cc', [63, 64, 127, 63, 64], [0, 1, 0, 0, 1]],
  ['note', [1, 127, 0, 1], [1, 0, 0, 1]],
] as const)('a trigger on a %s fires once a press', (kind, values, fired) => {
  const { play } = open({ kind: 'trigger' });
  expect(values.map((value) => play(value, { ...knob, kind }).length)).toEqual(fired);
});

test.each<[string, Partial<StableMidiParameter>, Partial<ProjectMidiBinding>]>([
  ['missing', {}, { parameter: 'other' }],
  ['blocked', {}, { mode: 'relative-binary-offset' }],
  ['blocked', { enabled: () => false }, {}],
  ['failed', { enabled: () => JSON.parse('') }, {}],
])('it reports %s, and applies nothing', (result, parameter, binding) => {
  const { play, apply } = open(parameter);
  expect(play(64, { ...knob, ...binding })).toEqual([result]);
  expect(apply).not.toHaveBeenCalled();
});

test('an id is registered once, and an old registration can’t remove a new one', () => {
  const { registry, parameter, remove } = open();
  for (const other of [parameter, { ...parameter, id: 'other', max: 0 }]) {
    expect(() => registry.register(other)).toThrow('Invalid or duplicate stable MIDI parameter');
  }
  remove();
  registry.register(parameter);
  remove();
  expect(registry.catalog()).toMatchObject([{ id: 'dmx.byte' }]);
});
