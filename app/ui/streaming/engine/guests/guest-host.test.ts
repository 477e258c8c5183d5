import { expect, onTestFinished, test, vi } from 'vitest';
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
  const load = async () => {
    const { shell, engines, close } = openTestProduction([streaming], { storage, fetch: service.fetch });
    await pass(5000);
    return { shell, host: engines.get(guestHost), close };
  };
  return { service, load };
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

test('a guest whose page has crashed is announced when they are back', async () => {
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
});
