/*
 * Draws the banners in a real browser and reports troubles from two sources, to show that each
 * source keeps its own line until it is cleared or dismissed.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { ServicesContext } from '../../shell/views/use-services.ts';
import { draw } from '../../testing/draw.ts';
import { tellConsole } from '../engine/color-trouble.ts';
import ColorBanners from './color-banners.tsx';

test('the line about a lost camera stays when another one is lost, and comes back', async () => {
  // The service offers no LUTs, so no update banner should add a second Dismiss button.
  const services = { storage: createMemoryStore(), fetch: async () => Response.json({ luts: [] }), bridge: undefined };
  draw(
    <ServicesContext value={services}>
      <ColorBanners />
    </ServicesContext>,
  );
  tellConsole('pulpit', 'Pulpit is gone');
  tellConsole('choir', 'Choir is gone');
  await expect.element(page.getByText('Choir is gone')).toBeVisible();
  // An empty sentence means that the trouble is over; it clears only the line of that source.
  tellConsole('choir', '');
  await expect.element(page.getByText('Choir is gone')).not.toBeInTheDocument();
  await expect.element(page.getByText('Pulpit is gone')).toBeVisible();
  await page.getByRole('button', { name: 'Dismiss' }).click();
  await expect.element(page.getByText('Pulpit is gone')).not.toBeInTheDocument();
});
