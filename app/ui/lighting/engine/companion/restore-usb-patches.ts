import { firstUsbDriver, type UsbDmxDevice, usbModel } from '../../../../shared/lighting/companion-status.ts';
import { findUsbDevice } from '../../../../shared/lighting/usb-devices.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import type { TextStore } from '../../model/pairing.ts';
import { listSavedUsbPatches } from '../../model/usb-patches.ts';
import type { CompanionClient } from './companion-client.ts';

export async function listUsbDevices(client: Pick<CompanionClient, 'request'>): Promise<readonly UsbDmxDevice[]> {
  return ((await client.request('/usb/devices')) as { readonly devices: readonly UsbDmxDevice[] }).devices;
}

/**
 * Tells whether there was something to do. A device is never guessed: the companion waits for one that is missing, and
 * for one that another program still holds. One that is refused keeps no other dark.
 */
export async function restoreUsbPatches(
  client: Pick<CompanionClient, 'request' | 'readStatus'>,
  store: TextStore,
  account: string,
): Promise<boolean> {
  if (listSavedUsbPatches(store, account).length === 0) return false;
  const { armed, usb } = await client.readStatus();
  if (armed || usb?.adapter || !usb?.hardwareAllowed) return false;

  const devices = await listUsbDevices(client);
  const patches = listSavedUsbPatches(store, account, devices);
  if (patches.length === 0) return false;
  const wishes = patches.map((patch) => {
    const others = patches.filter((one) => one !== patch);
    const device = findUsbDevice(patch, devices, others);
    refuseUnless(
      device !== undefined || usb.waitsForDevices === true,
      'A saved USB interface is absent or ambiguous. Choose the interface again; output remains off.',
    );
    const { universe, driver } = patch;
    const awaited = { ...patch, wait: true, universe, driver, ...usbModel };
    return { driver, awaited, wish: device && { path: device.path, universe, driver, ...usbModel } };
  });
  refuseUnless(
    wishes.every(
      ({ driver = firstUsbDriver }) => driver === firstUsbDriver || usb.drivers?.some(({ id }) => id === driver),
    ),
    'Update the Lighting companion to restore these USB drivers',
  );
  const refusals: unknown[] = [];
  // Those that are there come first: an awaited one would be given its twin.
  const inOrder = [...wishes.filter(({ wish }) => wish), ...wishes.filter(({ wish }) => !wish)];
  for (const { wish, awaited } of inOrder)
    await client.request('/usb/connect', wish ?? awaited).catch(async (refusal) => {
      refusals.push(refusal);
      if (usb.waitsForDevices && wish) await client.request('/usb/connect', awaited).catch(() => {});
    });
  if (refusals.length > 0) throw refusals[0];
  return true;
}
