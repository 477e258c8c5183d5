import { firstUsbDriver, type UsbDmxDevice, usbModel } from '../../../../shared/lighting/companion-status.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import type { TextStore } from '../../model/pairing.ts';
import { listSavedUsbPatches, matchSavedUsbDevice } from '../../model/usb-patches.ts';
import type { CompanionClient } from './companion-client.ts';

export async function listUsbDevices(client: Pick<CompanionClient, 'request'>): Promise<readonly UsbDmxDevice[]> {
  return ((await client.request('/usb/devices')) as { readonly devices: readonly UsbDmxDevice[] }).devices;
}

/** Tells whether there was something to do. A device is never guessed, and output stays off. */
export async function restoreUsbPatches(
  client: Pick<CompanionClient, 'request' | 'readStatus'>,
  store: TextStore,
  account: string,
): Promise<boolean> {
  const patches = listSavedUsbPatches(store, account);
  if (patches.length === 0) return false;
  const { armed, usb } = await client.readStatus();
  if (armed || usb?.adapter || !usb?.hardwareAllowed) return false;

  const devices = await listUsbDevices(client);
  const wishes = patches.map((patch) => {
    const device = matchSavedUsbDevice(patch, devices);
    refuseUnless(
      device !== undefined,
      'A saved USB interface is absent or ambiguous. Choose the interface again; output remains off.',
    );
    return { path: device.path, universe: patch.universe, driver: patch.driver, ...usbModel };
  });
  refuseUnless(
    wishes.every(
      ({ driver = firstUsbDriver }) => driver === firstUsbDriver || usb.drivers?.some(({ id }) => id === driver),
    ),
    'Update the Lighting companion to restore these USB drivers',
  );
  for (const wish of wishes) await client.request('/usb/connect', wish);
  return true;
}
