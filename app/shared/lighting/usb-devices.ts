import type { UsbDmxDevice } from './companion-status.ts';

export type UsbIdentity = Pick<UsbDmxDevice, 'path' | 'serialNumber' | 'vendorId' | 'productId'>;

/** By its serial number. Without one by its path, though a computer may give that to another one after a restart. */
export const isSameUsbDevice = (
  wanted: UsbIdentity,
  { vendorId, productId, serialNumber, path }: UsbIdentity,
): boolean =>
  vendorId === wanted.vendorId &&
  productId === wanted.productId &&
  (wanted.serialNumber ? serialNumber === wanted.serialNumber : !serialNumber && path === wanted.path);

/** Nothing when it is in doubt. */
export function findUsbDevice<Device extends UsbIdentity>(
  wanted: UsbIdentity,
  devices: readonly Device[],
): Device | undefined {
  const matches = devices.filter((device) => isSameUsbDevice(wanted, device));
  return matches.length === 1 ? matches[0] : undefined;
}
