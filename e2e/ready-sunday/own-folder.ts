import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { dataHome } from '../../app/data-home.ts';
import { backedUpWorkspace, RESTORED_WORKSPACE } from '../../app/shared/restored-workspace.ts';
import { SESSION } from '../../app/ui/entrance/engine/account-session.ts';
import { startService } from '../../helpers/service/server.ts';
import { operator } from '../desktop.ts';
import { readySunday } from './stored.ts';

export const UNIVERSE = 1;

/** Lets a copy send its lights there, as an operator would who has set them up. */
export function patchLights(data: string, destination: string): void {
  const folder = join(data, 'lighting');
  mkdirSync(folder, { recursive: true });
  const end = { protocol: 'sacn', address: UNIVERSE, interface: '127.0.0.1', destination, priority: 100 };
  writeFileSync(join(folder, 'routes.json'), JSON.stringify({ routes: [{ universe: UNIVERSE, ...end }] }));
}

/**
 * The data folder of a Sunday to play with, apart from the person's own work. A new one is filled like a backup that was
 * read back: the first start takes it in.
 */
export async function openSundayFolder(): Promise<string> {
  const data = join(dataHome(process, homedir()), 'corvellan-halvane-try');
  const workspace = join(data, RESTORED_WORKSPACE);
  if (existsSync(workspace)) return data;
  // What an earlier try left half done.
  rmSync(data, { recursive: true, force: true });
  mkdirSync(data, { recursive: true, mode: 0o700 });
  await createAccount(data);
  // What it plays to the lights stays on this computer.
  patchLights(data, '127.0.0.1');
  const stored = new Map(Object.entries({ ...readySunday(operator.email), [SESSION]: operator.email }));
  writeFileSync(workspace, JSON.stringify(backedUpWorkspace('', stored)));
  return data;
}

async function createAccount(data: string): Promise<void> {
  const reach = { networkAddress: '', guestAddress: '', httpsPort: 0, httpsCertificate: '', httpsKey: '' };
  const service = await startService({ data: join(data, 'service'), ui: data, packs: data, reach, port: 0 });
  try {
    const body = JSON.stringify({ action: 'create', ...operator });
    const answer = await fetch(`${service.address}/api/accounts`, { method: 'POST', body });
    if (!answer.ok) throw new Error(`The account could not be made: ${await answer.text()}`);
  } finally {
    await service.close();
  }
}

export const howToSignIn = `Sign in as ${operator.email}, with the password ${operator.password}`;
