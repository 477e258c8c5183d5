import type { UsbDmxDevice } from './companion-status.ts';

export type UsbIdentity = Pick<UsbDmxDevice, 'path' | 'serialNumber' | 'vendorId' | 'productId'>;

/** Nothing when it is in doubt. One that has a serial number is found at any path. */
export function findUsbDevice<Device extends UsbIdentity>(
  wanted: UsbIdentity,
  devices: readonly Device[],
): Device | undefined {
  const matches = devices.filter(
    ({ vendorId, productId, serialNumber, path }) =>
      vendorId === wanted.vendorId &&
      productId === wanted.productId &&
      (wanted.serialNumber ? serialNumber === wanted.serialNumber : !serialNumber && path === wanted.path),
  );
  return matches.length === 1 ? matches[0] : undefined;
}
