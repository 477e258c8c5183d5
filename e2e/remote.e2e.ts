/*
 * Operates one running desktop program from outside, first by a phone page that pairs, steps a
 * song and uploads a picture, then by an MCP agent started from the copied configuration. The
 * desktop and the phone page are opened once and shared, so the tests need their order: the
 * pairing of the first carries the upload, the restart and the final disconnect, and the picture
 * uploaded in the second is looked for again in the fourth. Effects are read where they arrive: on
 * the projector, in the phone page, in the console and in the data folder.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { Client } from '@modelcontextprotocol/client';
import { StdioClientTransport } from '@modelcontextprotocol/client/stdio';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { AgentMcpConfiguration } from '../app/shared/agent-control.ts';
import { PLAYLIST_KEY } from '../app/ui/queue/model/stored-playlists.ts';
import { pictures } from './desktop.ts';
import { desktopForTests } from './fixture.ts';
import { longerService } from './longer-service.ts';
import { openPhone, pairPhone } from './peers/phone.ts';

const desktop = await desktopForTests({
  async prepare(desktop) {
    await desktop.start();
    await desktop.keep({ [PLAYLIST_KEY]: [longerService] });
    await desktop.createAccount();
  },
});
const { page: phone, close } = await openPhone();
afterAll(close);

/**
 * Playwright ignores `exact` for a regular expression, so it bears on string names alone: 'TAKE'
 * must be the whole name, while /Amazing Grace/ may match a part.
 */
const tap = (name: string | RegExp) => phone.getByRole('button', { name, exact: true }).tap();
const openTab = (name: string) => phone.getByRole('tab', { name }).tap();
/**
 * `first()` keeps a text that stands in several places from failing the wait, and the long timeout
 * covers uploads and reconnecting.
 */
const reads = (words: string) => phone.getByText(words).first().waitFor({ timeout: 60_000 });

test('a phone pairs by the code on the screen, and steps a song on the projector', async () => {
  await desktop.sendProgram();
  const loaded: string[] = [];
  // Listens from before the pairing, so that the first load of the phone page is in the list too.
  phone.on('request', (request) => loaded.push(new URL(request.url()).pathname));
  const link = await pairPhone(desktop, phone, 'Noah');
  expect([link.origin, phone.url()]).toEqual([`https://127.0.0.1:${desktop.ports.https}`, `${link.origin}/remote`]);
  // `phone.request` shares the cookies of the page, so this asks as the paired phone, and the
  // address is still not there for it.
  expect((await phone.request.get(`${link.origin}/api/accounts`)).status()).toBe(404);
  expect(loaded.filter((path) => /index|console/.test(path))).toEqual([]);
  await desktop.photograph('remote');
  await desktop.console.press('Close Remote setup');
  await desktop.console.reads('Remote · 1');

  await openTab('Cues');
  await tap(/Amazing Grace/);
  // The phone must show the cue as ready first; a TAKE sent sooner could come before the choice.
  await phone.getByRole('button', { name: /Amazing Grace.*READY/ }).waitFor();
  await openTab('Live');
  await tap('TAKE');
  await desktop.projector.reads('Amazing grace! how sweet the sound');
  await tap('LINES +');
  await desktop.projector.reads('grace that taught my heart to fear');
  await tap(/^Through many dangers/);
  await desktop.projector.reads('And grace will lead me home');
  // Polled, because the phone may learn of the new lines later than the projector. All four lines
  // of the tapped part are current at once.
  await expect
    .poll(() => phone.locator('[aria-current="true"]').allInnerTexts())
    .toEqual([
      'Through many dangers, toils and snares,',
      'I have already come;',
      '’Tis grace has brought me safe thus far,',
      'And grace will lead me home.',
    ]);
  await phone.screenshot({ path: join(pictures, 'remote-phone.png') });
});

test('a picture goes on after a dropout; one that lies about its type leaves no file', async () => {
  // Noise doesn't compress: it takes several parts.
  const buffer = execFileSync('convert', ['-size', '640x360', 'xc:', '+noise', 'Random', 'png:-'], {
    maxBuffer: 2 ** 24,
  });
  let parts = 0;
  // `&&` counts requests with the action 'media-part' alone, and breaks off just the second of
  // them. The upload can then succeed only if that part is sent once more.
  await phone.route('**/api/remote-control', (route) =>
    route.request().postDataJSON().action === 'media-part' && ++parts === 2 ? route.abort() : route.continue(),
  );
  await openTab('More');
  await tap('Uploads');
  const field = phone.locator('input[type="file"]');
  await field.setInputFiles({ name: 'choir.png', mimeType: 'image/png', buffer });
  await reads('Saved on computer');
  // Parts hold up to 2 ** 19 = 524,288 bytes. A picture of 1,400,000 bytes would need 3, and the
  // broken one makes 4 requests. An upload that began anew would count more.
  expect(parts).toBe(Math.ceil(buffer.length / 2 ** 19) + 1);
  await phone.unrouteAll({ behavior: 'wait' });
  // The start of the PNG under the name and type of a JPEG.
  await field.setInputFiles({ name: 'liar.jpg', mimeType: 'image/jpeg', buffer: buffer.subarray(0, 999) });
  await reads('The computer could not use this file');
  // Extensions alone, sorted since a folder has no promised order. One json and one png belong to
  // the first upload, so the refused one left neither.
  const kept = readdirSync(join(desktop.data, 'RemoteMedia')).map((name) => name.split('.')[1]);
  expect(kept.sort()).toEqual(['json', 'png']);
});

test('an agent starts by the copied configuration and takes a cue, until the console loads again', async () => {
  const { console } = desktop;
  // Keeps the copied text in `window.copied`, and still writes it to the clipboard. `bind` is
  // needed because `writeText` throws when it is called apart from its clipboard; the block keeps
  // `write` out of the page's globals.
  await console.evaluate(`{
    const write = navigator.clipboard.writeText.bind(navigator.clipboard);
    navigator.clipboard.writeText = (text) => write((window.copied = text));
  }`);
  await console.press('AI Agent Control');
  await console.tick('Allow the agent to change these controls');
  await console.press('Enable AI Agent Control');
  await console.press('Copy MCP configuration');
  await console.reads('MCP configuration copied');
  const { mcpServers }: AgentMcpConfiguration = JSON.parse(await console.evaluate('copied'));
  const agent = new Client({ name: 'test', version: '1' });
  await agent.connect(new StdioClientTransport({ ...mcpServers.corvellan, args: [...mcpServers.corvellan.args] }));
  onTestFinished(() => agent.close());
  // Gives parsed JSON on success and the bare text on a tool error, so that a refusal can be
  // compared as a string.
  async function call(name: string, input = {}) {
    const { content, isError } = await agent.callTool({ name, arguments: input });
    const [answer] = content;
    if (answer?.type !== 'text') throw new Error(`${name} answered without words`);
    return isError ? answer.text : JSON.parse(answer.text);
  }

  const { commands } = await call('list_commands');
  expect(commands).toContainEqual(expect.objectContaining({ type: 'queue.take', id: 'the id of an entry of items' }));
  const { state } = await call('read_workspace');
  expect(Object.keys(state)).toEqual(['queues']);
  const { id } = state.queues.items.find(({ name }: { name: string }) => name === 'Numbers 6:24');
  expect(await call('run_command', { type: 'queue.take', id })).toContain('Preview changed');
  expect(await call('run_command', { type: 'audio.solo.clear' })).toBe('Invalid command or permission');
  // The order matters: the same take was refused above with 'Preview changed', and is applied once
  // a select of that entry has gone before it.
  for (const type of ['queue.select', 'queue.take']) {
    expect(await call('run_command', { type, id })).toMatchObject({ applied: true });
  }
  await desktop.projector.reads('Yahweh bless you');
  await console.reads('queues · queue.select');
  await desktop.photograph('agents');

  // The agent's process stays connected over the reload. Its next call is answered with a refusal,
  // and the connection file is gone.
  await console.reload();
  expect(await call('read_workspace')).toBe('Enable AI Agent Control first');
  expect(existsSync(join(desktop.data, 'AgentControl', 'connection.json'))).toBe(false);
});

test('after a restart of the computer the phone goes on without pairing, and its picture is still there', async () => {
  await desktop.quit();
  await reads('No connection');
  // Tapped while the computer is away. The check of `aria-pressed` below shows that the tap is not
  // carried out late, after the reconnection.
  await tap('Black');
  await desktop.start();
  // Without `exact` the match is a part of the text in any case, and 'Disconnected' would do as
  // well.
  await phone.getByText('Connected', { exact: true }).waitFor({ timeout: 60_000 });
  // A fresh page has nothing left in memory, so the pairing has to come from what outlasts a
  // reload.
  await phone.reload();
  await openTab('Cues');
  await tap('Layers');
  await reads('choir.png');
  expect(await phone.getByRole('button', { name: 'Black' }).getAttribute('aria-pressed')).toBe('false');
  const [name] = readdirSync(join(desktop.data, 'RemoteMedia')).filter((name) => name.endsWith('.png'));
  // Decodes the served file in the console's page; 640 is the width that the picture was made
  // with, so it is whole enough to be read as an image.
  const width = `fetch('/remote-media/${name}').then((it) => it.blob()).then(createImageBitmap).then((it) => it.width)`;
  expect(await desktop.console.evaluate(width)).toBe(640);
});

test('a phone that is sent away is told so, and without Remote nobody listens', async () => {
  await desktop.console.press('Remote · 1');
  await desktop.console.press('Disconnect');
  await reads('This phone is no longer paired');
  await desktop.console.press('Disable all Remote control');
  await desktop.console.reads('Remote control is off.');
  // A reload that succeeds gives 'somebody answers' and the poll goes on; one that fails is turned
  // into its error text, which must name the refused connection.
  await expect.poll(() => phone.reload().then(() => 'somebody answers', String)).toContain('ERR_CONNECTION_REFUSED');
});
