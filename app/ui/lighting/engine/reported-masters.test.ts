import { expect, test } from 'vitest';
import { smallRig } from '../testing/rig.ts';
import { ReportedMasters } from './reported-masters.ts';

const show = smallRig();
const own = { master: 0.4, blackout: false, groupLevels: { Front: 0.5 } };
const old = { masterTarget: 1, blackout: false, groupMasters: {} };

function moved() {
  const masters = new ReportedMasters();
  masters.sent('master', 0);
  masters.sent('group:Front', 0);
  return masters;
}

test('an old report moves nothing under the hand, while what others set shows at once', () => {
  expect(moved().merge(show, own, { ...old, blackout: true }, 400)).toEqual({ ...own, blackout: true });
});

test('once a report has caught up, the next one leads', () => {
  const masters = moved();
  masters.merge(show, own, { ...old, masterTarget: 0.4 }, 400);
  expect(masters.merge(show, own, { ...old, masterTarget: 0.7 }, 800)).toEqual({ ...own, master: 0.7 });
});

test('an engine that never agrees is believed in the end', () => {
  expect(moved().merge(show, own, old, 10_000)).toEqual({ master: 1, blackout: false, groupLevels: { Front: 1 } });
});
