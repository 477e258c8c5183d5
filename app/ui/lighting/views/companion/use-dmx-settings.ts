import { useRef, useState } from 'react';
import { messageOf } from '../../../../shared/refusal.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { useConsole } from '../use-desk.ts';

export type DmxSettings = {
  readonly applying: boolean;
  /** One at a time. `remember` runs when the companion has accepted it. */
  readonly applyDmxSetting: (route: string, body: unknown, remember?: () => Promise<void>) => void;
};

/** The panel's one way to change the companion. The companion judges, and the operator reads its sentence. */
export function useDmxSettings(): DmxSettings {
  const desk = useConsole();
  const { client } = useSignal(desk.link.state);
  const [applying, setApplying] = useState(false);
  const underWay = useRef(false);

  async function applyDmxSetting(route: string, body: unknown, remember?: () => Promise<void>) {
    if (!client || underWay.current) return;
    underWay.current = true;
    setApplying(true);
    try {
      await client.request(route, body);
      await remember?.();
      desk.report('DMX settings applied / physical reception remains unverified');
    } catch (problem) {
      desk.status.fail(messageOf(problem, 'Companion request failed'));
    }
    // The next route list is built on the status, and must not lack this change.
    await client.refreshStatus().catch(() => {});
    underWay.current = false;
    setApplying(false);
  }
  return { applying, applyDmxSetting };
}
