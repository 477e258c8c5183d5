import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import type { InterfaceSettings } from '../../../settings.ts';
import { askService } from '../engine/ask-service.ts';
import { useServices } from './use-services.ts';

type Settings = Pick<InterfaceSettings, 'version' | 'manualAddress'>;

/** Until the service has answered: no version, and the manual where it usually stands. */
const unknownSettings: Settings = { version: '', manualAddress: '/manual' };

const SettingsContext = createContext(unknownSettings);

/** What this installation sets: the version, and the manual's address. */
export function useSettings(): Settings {
  return useContext(SettingsContext);
}

const RETRY_MS = 3_000;

export function SettingsFromService({ children }: { readonly children: ReactNode }) {
  const { fetch } = useServices();
  const [settings, setSettings] = useState(unknownSettings);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let closed = false;
    async function ask(): Promise<void> {
      const { ok, body } = await askService(fetch, '/api/settings');
      if (closed) return;
      if (ok && isSettings(body)) setSettings(body);
      else timer = setTimeout(ask, RETRY_MS);
    }
    void ask();
    return () => {
      closed = true;
      clearTimeout(timer);
    };
  }, [fetch]);

  return <SettingsContext value={settings}>{children}</SettingsContext>;
}

function isSettings(body: unknown): body is Settings {
  const { version, manualAddress } = (body ?? {}) as Record<string, unknown>;
  return typeof version === 'string' && typeof manualAddress === 'string';
}
