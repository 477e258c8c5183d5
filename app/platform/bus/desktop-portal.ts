import { SessionBus } from './session-bus.ts';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PORTAL_PATH = '/org/freedesktop/portal/desktop';
const TOKEN = 'corvellan';

/** What the desktop is asked to do. Its `options` follow the other arguments. */
export type PortalRequest = {
  readonly interface: string;
  readonly member: string;
  readonly signature: string;
  readonly body: readonly unknown[];
  readonly options?: Readonly<Record<string, unknown>>;
};

/**
 * Asks the desktop's portal, and gives its response once a person has answered. Nothing where there is none, or where it
 * breaks down.
 */
export async function askPortal(request: PortalRequest, address?: string): Promise<readonly unknown[] | undefined> {
  const bus = await SessionBus.open(address);
  if (!bus) return;
  return ask(bus, request)
    .catch(() => undefined)
    .finally(() => bus.close());
}

function ask(bus: SessionBus, { body, options, ...request }: PortalRequest): Promise<readonly unknown[]> {
  // Known beforehand, so that no answer can come before somebody listens.
  const path = `${PORTAL_PATH}/request/${bus.name.slice(1).replaceAll('.', '_')}/${TOKEN}`;
  const response = { path, interface: 'org.freedesktop.portal.Request', member: 'Response' };
  const allOptions = Object.entries({ handle_token: ['s', TOKEN], ...options });
  return new Promise((resolve, reject) => {
    void bus.ended.then(reject);
    Promise.all([bus.listen(response, resolve), bus.watchName(PORTAL, (isThere) => isThere || reject())])
      .then(() => bus.call({ ...request, destination: PORTAL, path: PORTAL_PATH, body: [...body, allOptions] }))
      .catch(reject);
  });
}
