/** What was last heard of a device. A warning asks something of the operator. */
export type DeviceNews = { readonly text: string; readonly tone: 'plain' | 'warn' };

export const plain = (text: string): DeviceNews => ({ text, tone: 'plain' });
export const warning = (text: string): DeviceNews => ({ text, tone: 'warn' });
