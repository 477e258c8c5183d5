import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import type { InterfaceSettings } from '../../../settings.ts';
import { until } from '../../../shared/waiting.ts';
import { askSettings } from '../engine/ask-settings.ts';
import { useServices } from './use-services.ts';

type Settings = Pick<InterfaceSettings, 'version' | 'manualAddress' | 'hasAiKey'>;

/** Until the service has answered: no version, and the manual where it usually stands. */
const unknownSettings: Settings = { version: '', manualAddress: '/manual', hasAiKey: false };

const SettingsContext = createContext(unknownSettings);

/** What this installation sets: the version, the manual's address, and whether pictures can be generated. */
export function useSettings(): Settings {
  return useContext(SettingsContext);
}

const RETRY_MS = 3_000;

export function SettingsFromService({ children }: { readonly children: ReactNode }) {
  const { fetch } = useServices();
  const [settings, setSettings] = useState(unknownSettings);

  useEffect(() => {
    let isWanted = true;
    void until({ restMs: RETRY_MS }, async () => {
      if (!isWanted) return true;
      const { version, manualAddress, hasAiKey = false } = await askSettings(fetch);
      const isAnswered = version !== undefined && manualAddress !== undefined;
      if (isAnswered && isWanted) setSettings({ version, manualAddress, hasAiKey });
      return isAnswered;
    });
    return () => {
      isWanted = false;
    };
  }, [fetch]);

  return <SettingsContext value={settings}>{children}</SettingsContext>;
}
