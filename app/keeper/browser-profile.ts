import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** What has no switch. An offer to save the password would cover Program right after signing in. */
const preferences = { credentials_enable_service: false };

/** Makes the browser's profile before its first start; later it keeps its preferences itself. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  if (!existsSync(file)) writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 });
}
