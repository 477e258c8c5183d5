/**
 * What one deployment may set differently. The host and the service read it from here; the interface asks the service
 * for its share (`/api/settings`), so a plain browser and the desktop program agree.
 */
const env = (name: string, fallback: string): string => process.env[name] || fallback;

export const settings = {
  /** The https origin that the interface lives under. `.internal` is reserved for private use: nobody else owns it. */
  serviceOrigin: env('CORVELLAN_ORIGIN', 'https://corvellan.internal'),
  version: env('CORVELLAN_VERSION', '0.1.0'),
  manualAddress: env('CORVELLAN_MANUAL', '/manual'),
  /** The built-in account of the administrator's page. Its e-mail only names the owner of local data. */
  administratorEmail: env('CORVELLAN_ADMIN_EMAIL', 'administrator@corvellan.internal'),
} as const;

/** What the interface may know of the settings. */
export type InterfaceSettings = Pick<typeof settings, 'version' | 'manualAddress' | 'administratorEmail'>;

export function interfaceSettings(): InterfaceSettings {
  const { version, manualAddress, administratorEmail } = settings;
  return { version, manualAddress, administratorEmail };
}
