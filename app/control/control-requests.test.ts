/*
 * Checks what the agent and invitation handlers refuse, then how an accepted invitation is opened
 * and that agents are enabled one at a time. The table sends each request to its handler and
 * compares the text of the refusal, while the later tests build handlers of their own to control
 * when the page answers.
 */
import { expect, test, vi } from 'vitest';
import { ORIGIN } from '../origin/asset-router.ts';
import { ConsolePage } from '../windows/console-page.ts';
import { openConsole } from '../windows/testing/open-console.ts';
import { AgentControl } from './agent-control.ts';
import { agentRequests, agentWorkspace } from './agent-requests.ts';
import { guestInvitationRequests } from './guest-invitation-requests.ts';

const origin = 'https://192.168.1.20:19301';
const service = async () => Response.json({ origin });
/**
 * Fits the accepted form: `a1-` twelve times gives 36 characters, `B2` 32 times gives 64, and a
 * dot stands between them.
 */
const invitation = `${origin}/guest?join=${'a1-'.repeat(12)}.${'B2'.repeat(32)}`;

const paths = { folder: '/nowhere', runtime: '', script: '' };
const enable = { op: 'enable', scopes: ['queues'] };

/**
 * The opener rejects with its own text, so a `share` row that got as far as opening would fail on
 * the wrong message.
 */
const handlers = {
  agents: agentRequests(new AgentControl(paths, { read: async () => undefined, execute: async () => {} })),
  share: guestInvitationRequests(service, () => Promise.reject(new Error('Opened'))),
};

test.each([
  ['agents', { op: 'start' }, 'Invalid agent action'],
  ['agents', { ...enable, scopes: [] }, 'Choose valid agent permissions'],
  ['agents', { op: 'configuration' }, 'Enable AI Agent Control first'],
  ['agents', enable, 'Open a signed-in Corvellan workspace first'],
  ['share', { kind: 'fax', url: invitation }, 'Unavailable'],
  ['share', { kind: 'sms', url: `${invitation}&next=1` }, 'Invalid invitation'],
  ['share', { kind: 'sms', url: `${invitation}#part` }, 'Invalid invitation'],
  ['share', { kind: 'sms', url: invitation.replace('/guest', '/admin') }, 'Invalid invitation'],
  ['share', { kind: 'sms', url: invitation.replace(origin, ORIGIN) }, 'Invalid invitation'],
] as const)('%s refuses case %#', async (name, request, refusal) => {
  await expect(handlers[name](request, await openConsole())).rejects.toThrow(refusal);
});

test('an invitation goes to the mail program as the body of a draft', async () => {
  const open = vi.fn(async (_: string) => true);
  await guestInvitationRequests(service, open)({ kind: 'email', url: invitation }, await openConsole());
  // Reading the parameter decodes it, so equality shows that the whole invitation survived the
  // escaping.
  expect(new URL(open.mock.calls[0]?.[0] ?? '').searchParams.get('body')).toBe(invitation);
});

test('agents are set up one at a time, and act only in a workspace', async () => {
  const window = await openConsole();
  const workspace = agentWorkspace(new ConsolePage(window));
  await expect(workspace.execute({ scope: 'audio', command: {}, owner: 'a' })).rejects.toThrow(
    'Open a signed-in workspace first',
  );
  // From here on the page never answers, which keeps the first `enable` pending while the second
  // is asked.
  window.answer = () => new Promise(() => {});
  const ask = agentRequests(new AgentControl(paths, workspace));
  const first = ask(enable, window);
  await expect(ask(enable, window)).rejects.toThrow('Agent setup is busy');
  window.emit('page-gone');
  await expect(first).rejects.toThrow('The page has ended');
});
