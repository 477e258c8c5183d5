import { expect, onTestFinished, test, vi } from 'vitest';
import { wait } from '../../../../shared/waiting.ts';
import { createMemoryStore } from '../../../shell/engine/memory-storage.ts';
import { openTestProduction } from '../../../testing/production.ts';
import { GuestService } from '../../../testing/tireless/guest-service.ts';
import { endPage, standInForPage } from '../../../testing/tireless/page-stand-in.ts';
import { standInForAudio } from '../../../testing/tireless/silent-audio.ts';
import { defaultBackgroundRemoval } from '../../../video/model/background-removal.ts';
import { streaming } from '../../index.ts';
import { guestHost } from './guest-host.ts';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** Pages of one console, one after the other. */
function openBooth() {
  standInForPage();
  standInForAudio();
  onTestFinished(endPage);
  const [storage, service] = [createMemoryStore(), new GuestService()];
  const line = { fetch: service.fetch };
  const load = async () => {
    const fetch: typeof service.fetch = (...asked) => line.fetch(...asked);
    const { shell, engines, close } = openTestProduction([streaming], { storage, fetch });
    await pass(5000);
    return { shell, host: engines.get(guestHost), close };
  };
  return { service, line, load };
}

test('a console that is loaded again calls its guests with their key, in the layout that was chosen', async () => {
  const { service, load } = openBooth();
  const removal = { ...defaultBackgroundRemoval(), color: '#0000ff' };
  const before = await load();
  await before.host.createRoom();
  const anna = service.arrive('Ann');
  await before.host.previewGuest(anna);
  before.host.treatGuest(anna.id, { removal });
  before.host.setLayout('strip');
  await pass(5000);
  before.close();

  const { host } = await load();
  expect(host.sight.get().layout).toBe('strip');
  expect(host.calls.get(anna.id)?.colors.removal).toEqual(removal);
});

test('an action that fails says so, though somebody else came meanwhile', async () => {
  const { service, line, load } = openBooth();
  const { host } = await load();
  await host.createRoom();
  const anna = service.arrive('Ann');
  await host.previewGuest(anna);
  await pass(100);
  await host.toggleGuestLive(anna);
  line.fetch = async (address, init) => {
    if (!String(init?.body).includes('"preview"')) return service.fetch(address, init);
    await wait(5000);
    return Response.json({ error: 'The service is busy' }, { status: 503 });
  };
  void host.toggleGuestLive(anna);
  service.arrive('Ben');
  await pass(4000);
  expect(host.status.get().text).toBe('Ben is waiting backstage.');
  await pass(2000);
  expect(host.status.get()).toMatchObject({ text: 'The service is busy', tone: 'failure' });
});

test('a guest whose page has crashed is announced when they are back, and waits for a new call', async () => {
  const { service, load } = openBooth();
  const { host, shell } = await load();
  await host.createRoom();
  const anna = service.arrive('Ann');
  await host.previewGuest(anna);
  await pass(5000);
  shell.say('Something else');
  service.members = service.members.map((one) => ({ ...one, isBack: true }));
  await pass(5000);
  expect(shell.state.activity.latest).toBe('Ann is waiting backstage.');
  expect(host.calls.get(anna.id)).toBeUndefined();
});

test('a guest whose line breaks is called back, and stays backstage; one whose call never stood is not', async () => {
  const { service, load } = openBooth();
  const { host } = await load();
  await host.createRoom();
  const anna = service.arrive('Ann');
  const call = () => host.calls.get(anna.id);
  const breakLine = () => Object(call()?.peer.pc).fail();
  await host.previewGuest(anna);
  await pass(100);
  await host.toggleGuestLive(anna);
  breakLine();
  await pass(100);
  expect(call()).toMatchObject({ state: 'connected', live: false });

  await host.previewGuest(anna);
  breakLine();
  expect(call()?.state).toBe('failed');
});

test('a guest whom the operator calls while they are called back has one call, which stands', async () => {
  const { service, line, load } = openBooth();
  const { host } = await load();
  await host.createRoom();
  const anna = service.arrive('Ann');
  await host.previewGuest(anna);
  await pass(100);
  line.fetch = async (address, init) => {
    const { action, generation } = JSON.parse(String(init?.body));
    const reply = await service.fetch(address, init);
    await wait(50);
    const isLate = action === 'signal' && generation !== service.members[0]?.generation;
    return isLate ? Response.json({ error: 'No longer the current one' }, { status: 409 }) : reply;
  };
  Object(host.calls.get(anna.id)?.peer.pc).fail();
  void host.previewGuest(anna);
  await pass(1000);
  expect(host.calls.get(anna.id)?.state).toBe('connected');
});
