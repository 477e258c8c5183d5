import type { Handler } from '../bridge/bridge-server.ts';
import { menuEntries } from '../shared/application-menu.ts';
import { Refusal } from '../shared/refusal.ts';
import type { MenuCommands } from './menu-commands.ts';

export function menuRequests(commands: MenuCommands): Handler {
  return async (request, window) => {
    const entry = menuEntries.find(({ command }) => command === request);
    if (!entry) throw new Refusal('Invalid menu action');
    await commands[entry.command](window);
  };
}
