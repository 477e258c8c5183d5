/*
 * Keeps the list of USB interfaces fresh while the companion's USB runtime is available and the
 * output isn't armed. One scan runs at once and `look` then repeats on a timer. The list is stored
 * together with the client it came from, so after a change of client it reads as empty until the
 * new one has answered.
 */
import { useCallback, useEffect, useState } from 'react';
import type { UsbDmxDevice } from '../../../../shared/lighting/companion-status.ts';
import { messageOf } from '../../../../shared/refusal.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { CompanionClient } from '../../engine/companion/companion-client.ts';
import { listUsbDevices } from '../../engine/companion/restore-usb-patches.ts';
import { useCompanionStatus, useConsole } from '../use-desk.ts';

const SCAN_MS = 5000;

export type UsbScan = {
  readonly devices: readonly UsbDmxDevice[];
  readonly scanning: boolean;
  readonly scan: () => void;
};

/** The USB interfaces that the companion sees. It looks again and again while they can be patched. */
export function useUsbScan(): UsbScan {
  const { link, status } = useConsole();
  const { client } = useSignal(link.state);
  const isOpen = useCompanionStatus((status) => status?.usb?.available === true && !status.armed);
  const [found, setFound] = useState<{ client: CompanionClient; devices: readonly UsbDmxDevice[] }>();
  const [scanning, setScanning] = useState(false);

  const look = useCallback(async () => {
    if (!client) return;
    // The client can be replaced while the listing is under way. A late result or error from the
    // old one is then dropped.
    const isCurrent = () => link.state.get().client === client;
    try {
      const devices = await listUsbDevices(client);
      if (isCurrent()) setFound({ client, devices });
    } catch (problem) {
      if (isCurrent()) status.fail(messageOf(problem, 'USB detection failed'));
    }
  }, [client, link, status]);

  const scan = useCallback(() => {
    setScanning(true);
    // `look` catches a failed listing itself, so the flag is cleared after a failure too.
    void look().then(() => setScanning(false));
  }, [look]);

  useEffect(() => {
    if (!isOpen) return;
    scan();
    // Unseen: a button that goes grey every five seconds swallows a click now and then.
    const again = setInterval(look, SCAN_MS);
    return () => clearInterval(again);
  }, [isOpen, scan, look]);

  return { devices: found && found.client === client ? found.devices : [], scanning, scan };
}
