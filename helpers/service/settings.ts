import { Hono } from 'hono';
import { interfaceSettings } from '../../app/settings.ts';

/** What the interface may know of this installation's settings. */
export const settingsRoutes = () => new Hono().get('/settings', (c) => c.json(interfaceSettings()));
