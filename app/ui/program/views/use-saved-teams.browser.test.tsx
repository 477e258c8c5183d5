/*
 * Saves a team through the real scoreboard form, over a storage in memory, and checks both what
 * the operator reads and what is then stored.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { ServicesContext } from '../../shell/views/use-services.ts';
import { draw } from '../../testing/draw.ts';
import { savedTeamsKey } from '../model/saved-teams.ts';
import { defaultScoreboard } from '../model/scoreboard.ts';
import { ScoreboardControls } from './scoreboard-controls.tsx';

const owner = 'ruth@church.test';
const key = savedTeamsKey(owner);
/**
 * Has points although a saved team should keep none, so that a score carried over would show.
 */
const team = (id: string, name: string) => ({ ...defaultScoreboard.home, id, name, score: 7 });

/**
 * Draws the form over `stored` and saves the home team, Eagles with 3 points. With `isFull` each
 * write is rejected as a browser does when its quota is used up.
 */
async function save(stored: unknown, isFull = false) {
  const storage = createMemoryStore({ [key]: stored });
  const set = isFull ? () => Promise.reject(new DOMException('', 'QuotaExceededError')) : storage.set;
  draw(
    <ServicesContext value={{ storage: { ...storage, set }, bridge: undefined, fetch }}>
      <ScoreboardControls
        value={{ home: { name: 'Eagles', score: 3 } }}
        change={() => {}}
        score={() => {}}
        logo={async () => {}}
        owner={owner}
      />
    </ServicesContext>,
  );
  // Each side has such a button; the first belongs to home.
  await page.getByRole('button', { name: 'Save team' }).first().click();
  return storage;
}

test('a team that is saved again comes first, and keeps no score', async () => {
  const storage = await save([team('1', 'Lions'), team('2', 'Eagles'), { name: 'No id' }]);
  await expect.element(page.getByText('Team saved for all projects on this computer')).toBeVisible();
  // Exactly two entries: the old Eagles are replaced, and the one without an id is dropped.
  expect(storage.get(key)).toMatchObject([{ name: 'Eagles', score: 0 }, { name: 'Lions' }]);
});

test('teams that can’t be read are kept beside the new ones', async () => {
  const storage = await save('{torn');
  await expect.element(page.getByText(/could not be read/)).toBeVisible();
  expect(storage.get(`${key}:corrupt`)).toBe('{torn');
  expect(storage.get(key)).toMatchObject([{ name: 'Eagles' }]);
});

test('a full disk is said, not thrown', async () => {
  await save([], true);
  await expect.element(page.getByText(/no room left/)).toBeVisible();
});
