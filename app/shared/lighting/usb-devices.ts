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

/**
 * Nothing when it is in doubt. Cheap ones all have the same number: among several, there or looked for besides (`others`),
 * the path decides.
 */
export function findUsbDevice<Device extends UsbIdentity>(
  wanted: UsbIdentity,
  devices: readonly Device[],
  others: readonly UsbIdentity[] = [],
): Device | undefined {
  const matches = devices.filter((device) => isSameUsbDevice(wanted, device));
  const isOnly = matches.length === 1 && !others.some((other) => isSameUsbDevice(wanted, other));
  return isOnly ? matches[0] : matches.find(({ path }) => path === wanted.path);
}
