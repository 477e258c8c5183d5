/*
 * Lets the operator play a tiny tower whose mistakes are known beforehand, and compares its report
 * with them. Four actions work on three bells, and one rule watches. Every service or replay opens
 * a fresh tower, and fixed seeds make each run meet the same steps.
 */
import { expect, test } from 'vitest';
import { type Action, type House, type Level, playAgain, playServices } from './operator.ts';

/** A bell tower where two faults hide in sequences: a rope that was cut rings, and a third bell throws when it swings. */
function tower(): House & { readonly bells: { rope: boolean; rings: boolean }[] } {
  const bells = [1, 2, 3].map(() => ({ rope: true, rings: false }));
  const byPlace = (_: unknown, place: number) => `bell ${place + 1}`;
  const of = (name: string, does: (bell: (typeof bells)[number]) => void): Action => ({
    name,
    prepare(pick) {
      const bell = pick(bells, byPlace);
      return () => does(bell);
    },
  });
  return {
    bells,
    actions: () => [
      of('cut the rope', (bell) => {
        bell.rope = false;
      }),
      of('mend the rope', (bell) => {
        bell.rope = true;
      }),
      of('pull', (bell) => {
        // It throws before the bell is set ringing. Bell 1 must ring at that moment, so “hold ›
        // bell 1” in between prevents it.
        if (bell === bells[2] && bells[0]?.rings) throw new Error('The beam broke');
        bell.rings = true;
      }),
      of('hold', (bell) => {
        bell.rings = false;
      }),
    ],
    close: () => {},
  };
}

const level: Level<ReturnType<typeof tower>> = {
  open: tower,
  length: 40,
  rules: [
    {
      sentence: 'No bell rings without a rope',
      watch: ({ bells }) => {
        // Noted before the step, so that only a bell which this step made wrong is told.
        const wasWrong = bells.map(({ rope, rings }) => rings && !rope);
        return () => {
          const place = bells.findIndex(({ rope, rings }, at) => rings && !rope && !wasWrong[at]);
          return place < 0 ? undefined : `bell ${place + 1} rings`;
        };
      },
    },
  ],
};

test('what breaks a rule is cut down, told in lines that play again, and walked around afterwards', async () => {
  const { finds, steps } = await playServices(level, { seed: 1, steps: 2000 });
  // Turns in which no step is taken count as well, and replays for cutting down don't.
  expect(steps).toBe(2000);
  const told = finds.map(({ lines }) => lines.join('; '));
  expect(new Set(told).size).toBe(told.length);
  expect(told).toContain('pull › bell 1; pull › bell 3');
  expect(told).toContain('pull › bell 2; cut the rope › bell 2');
  for (const { lines, rule } of finds) expect((await playAgain(level, lines)).broken?.rule).toBe(rule);
  // The same services, with all of that known.
  const again = await playServices(level, { seed: 1, steps: 2000, known: finds.map(({ lines }) => lines) });
  expect(again.finds).toEqual([]);
  // With `…` one line covers several: “pull…” fits a pull of any bell, so each later pull of bell
  // 3 is walked around.
  const kinds = [
    ['pull…', 'pull › bell 3'],
    ['pull › …', 'cut the rope › …'],
    ['cut the rope › …', 'pull › …'],
  ];
  expect((await playServices(level, { seed: 1, steps: 2000, known: kinds })).finds).toEqual([]);
});

test('a service can begin with given steps, and be played by a few', async () => {
  // Bell 2 rings from the start and neither actor can ring another, so cutting its rope is the one
  // fault in reach.
  const beginnings = [{ lines: ['pull › bell 2'], actors: ['hold', 'cut the rope'] }];
  const { finds } = await playServices({ ...level, beginnings, isVast: true }, { seed: 1, steps: 200 });
  expect(finds.map(({ lines }) => lines)).toEqual([['pull › bell 2', 'cut the rope › bell 2']]);
});

test('a step that nobody can take any more is told', async () => {
  // There is no fourth bell and no action of the second name, yet the last line is still played.
  const { broken, missed } = await playAgain(level, ['pull › bell 4', 'ring them all', 'pull › bell 1']);
  expect({ broken, missed }).toEqual({ broken: undefined, missed: ['pull › bell 4', 'ring them all'] });
});

test('a rule that fails is broken, and the evening goes on', async () => {
  const sentence = 'The highest bell can be heard';
  // The error comes while looking after a step, so it becomes the rule's complaint and doesn't end
  // the run.
  const watch = () => () => {
    throw new Error('No bell hangs there');
  };
  const { steps, finds } = await playServices({ ...level, rules: [{ sentence, watch }] }, { seed: 1, steps: 100 });
  expect([steps, finds[0]?.rule]).toEqual([100, sentence]);
});
