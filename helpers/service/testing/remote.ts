/*
 * Sets up a service with one signed-in computer that has opened a remote session, and returns the
 * functions to act on it from both sides. `host` speaks for the computer with its cookies and host
 * token, `join` and `pair` for phones. A phone has to join before the computer can approve it, and
 * `pair` keeps that order.
 */
import { randomUUID } from 'node:crypto';
import type { RemoteScope } from '../../../app/shared/remote-command.ts';
import { REMOTE_CONTROL_PATH } from '../../../app/shared/remote-relay.ts';
import type { ServiceOptions } from '../app.ts';
import { openService } from './service.ts';

export const ruth = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };

/** A service on which Ruth has enabled Remote, and as many phones as a test wants. */
export async function openRemote(options?: Partial<ServiceOptions>) {
  const service = await openService(options);
  const computer = service.browser();
  await computer.post('/api/accounts', ruth);
  const { body } = await computer.post(REMOTE_CONTROL_PATH, { action: 'create' });
  const credentials = { session: String(body.id), hostToken: String(body.hostToken) };
  const host = (action: string, fields = {}) =>
    computer.post(REMOTE_CONTROL_PATH, { action, ...credentials, ...fields });
  await host('host-poll');
  // A new browser each time, so a phone has no cookies and is known only by the fields it sends.
  const post = (fields: object, address?: string) =>
    service.browser(address).post(REMOTE_CONTROL_PATH, { session: body.id, ...fields });
  const join = (joinToken = body.joinToken, address?: string) =>
    post({ action: 'join', name: 'Noah', joinToken }, address);

  /** Without scopes it awaits its approval. */
  async function pair(...scopes: RemoteScope[]) {
    const paired = (await join()).body;
    if (scopes.length > 0) await host('approve', { device: paired.device, scopes });
    const ask = (action: string, fields = {}) => post({ action, ...paired, ...fields });
    const poll = async () => (await ask('phone-poll')).body;
    // Polls before each command to send the ticket of the latest answer. Passing an `id` lets a
    // test repeat a command.
    const send = async (command: object, id: string = randomUUID()) =>
      ask('command', { id, command, ticket: (await poll()).ticket });
    return { device: paired.device, ask, poll, send };
  }

  return { ...service, computer, credentials, host, join, pair };
}
