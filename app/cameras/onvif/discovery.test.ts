import { Discovery } from 'onvif';
import { expect, test, vi } from 'vitest';
import { discover } from './discovery.ts';

vi.mock(import('node:os'), async (original) => ({
  ...(await original()),
  networkInterfaces: () => ({ stage: [{ family: 'IPv4', internal: false }] }) as never,
}));

const camera = { probeMatches: { probeMatch: { XAddrs: 'http://10.0.0.7/', endpointReference: {} } } };
const found = [{ url: 'http://10.0.0.7/onvif/device_service' }];

/** On the cable of the stage the computer may have a second address, which is all that a camera there can answer. */
test.each([
  ['the system’s own way', { usual: 'answers', stage: 'silent' }, found],
  ['a network of its own, without any internet', { usual: 'ENETUNREACH', stage: 'answers' }, found],
  ['no way, though one is closed', { usual: 'silent', stage: 'EPERM' }, []],
  ['no way, since all are closed', { usual: 'ENETUNREACH', stage: 'EPERM' }, undefined],
])('a camera answers by %s', async (_, ways, expected) => {
  const probe = ({ device = 'usual' }: { device?: string }, done: (problem: unknown) => void) => {
    const code = ways[device as keyof typeof ways];
    if (code === 'answers') Discovery.emit('device', camera, { address: '10.0.0.7' });
    const problem = code.startsWith('E') ? { code } : null;
    if (problem) Discovery.emit('error', problem);
    done(problem);
  };
  vi.spyOn(Discovery, 'probe').mockImplementation(probe as typeof Discovery.probe);
  const search = discover();
  await (expected ? expect(search).resolves.toMatchObject(expected) : expect(search).rejects.toThrow('closed'));
});

test('a building full of cameras is found whole, though each answers by two ways', async () => {
  const hosts = Array.from({ length: 60 }, (_, at) => `10.0.0.${at + 1}`);
  vi.spyOn(Discovery, 'probe').mockImplementation(((_: unknown, done: (problem: unknown) => void) => {
    for (const address of hosts) Discovery.emit('device', camera, { address });
    done(null);
  }) as typeof Discovery.probe);
  const found = await discover();
  expect(found.map(({ url }) => new URL(url).hostname)).toEqual(hosts);
});
