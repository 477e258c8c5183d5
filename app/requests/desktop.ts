/*
 * Answers two kinds of page request: a menu command runs only when the shared menu lists it, and a
 * permission question is put for the window's own address, not one that the page names.
 */
import type { Handler } from '../bridge-server.ts';
import type { MenuCommands } from '../menu-commands.ts';
import type { PermissionPolicy } from '../permissions.ts';
import { menuEntries } from '../shared/application-menu.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

export function menuRequests(commands: MenuCommands): Handler {
  return async (request, window) => {
    const entry = menuEntries.find(({ command }) => command === request);
    if (!entry) throw new Refusal('Invalid menu action');
    await commands[entry.command](window);
  };
}

export function permissionRequests(permissions: PermissionPolicy): Handler {
  return (request, window) => {
    const { kind, mediaTypes: named } = asRecord(request);
    // Unknown types drop out and duplicates collapse: `['video', 'video', 'usb']` becomes
    // `['video']`.
    const mediaTypes = (['audio', 'video'] as const).filter((type) => Array.isArray(named) && named.includes(type));
    return permissions.request(window.url, { kind: String(kind), mediaTypes });
  };
}
