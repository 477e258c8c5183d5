/*
 * Checks when the console's own levels stand against an engine report and when the report wins,
 * using made-up times in milliseconds instead of a real clock.
 */
import { expect, test } from 'vitest';
import { smallRig } from '../testing/rig.ts';
import { ReportedHand } from './reported-hand.ts';

const show = smallRig();
const programmer = { Pulpit: { intensity: 0.2 } };
const own = { programmer, master: 0.4, blackout: false, groupLevels: { Front: 0.5 } };
const old = { programmer: {}, masterTarget: 1, blackout: false, groupMasters: {} };

/**
 * Everything is sent at 0, so each of these controls is awaited until 3000. Blackout is not sent
 * and isn't awaited.
 */
function moved() {
  const hand = new ReportedHand();
  hand.sent({ type: 'programmer', look: programmer }, show, 0);
  hand.sent({ type: 'master', value: 0.4 }, show, 0);
  hand.sent({ type: 'group-master', group: 'Front', value: 0.5 }, show, 0);
  return hand;
}

test('an old report moves nothing under the hand, while what others set shows at once', () => {
  expect(moved().merge(show, own, { ...old, blackout: true }, 400)).toEqual({ ...own, blackout: true });
});

test('an old report brings back no light that was deleted since', () => {
  const report = { ...old, programmer: { ...programmer, Gone: { intensity: 1 } } };
  expect(new ReportedHand().merge(show, own, report, 0).programmer).toEqual(programmer);
});

// At 400 programmer and master agree and stop being awaited, so both follow at 800. The group
// still differs, and 800 is before 3000, so Front stays at 0.5.
test('once a report has caught up, the next one leads', () => {
  const hand = moved();
  hand.merge(show, own, { ...old, programmer, masterTarget: 0.4 }, 400);
  expect(hand.merge(show, own, { ...old, masterTarget: 0.7 }, 800)).toEqual({ ...own, programmer: {}, master: 0.7 });
});

test('an engine that never agrees is believed in the end, unless it has nothing to say', () => {
  const { programmer: _, ...silent } = old;
  // Front becomes 1 because a group that the report doesn't list counts as full.
  const believed = { master: 1, blackout: false, groupLevels: { Front: 1 } };
  expect(moved().merge(show, own, old, 10_000)).toEqual({ ...believed, programmer: {} });
  expect(moved().merge(show, own, silent, 10_000)).toEqual({ ...believed, programmer });
});
