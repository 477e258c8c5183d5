/*
 * Builds a private network with lamps on one side and a companion on the other, and lets a test
 * steer both. The companion runs as the booth program in its own namespace, so requests cross over
 * as calls to `ask` there. Each part registers its cleanup as soon as it is open, so a failure
 * further on still closes the earlier ones.
 */
import { expect, onTestFinished, type TestContext } from 'vitest';
import type { CompanionStatus } from '../../../app/shared/lighting/companion-status.ts';
import { runInside } from '../../../e2e/peers/inside.ts';
import { openLamps } from '../../../e2e/peers/lamps/stage.ts';
import { needs } from '../../../e2e/peers/needs.ts';
import { openVenueNetwork } from '../../../e2e/peers/network.ts';
import type { BoothCalls } from './booth-program.ts';

/** A companion and a stage for lamps, on a private network of their own. Its Tuya region "eu" is 10.77.0.40. */
export async function openVenue(context: TestContext) {
  needs(context, 'root', 'a network namespace');
  const network = await openVenueNetwork();
  onTestFinished(network.close);
  const stage = await openLamps(network.stage);
  onTestFinished(() => stage.peer.close());
  const booth = await runInside<BoothCalls>(network.booth, new URL('./booth-program.ts', import.meta.url));
  onTestFinished(() => booth.peer.close());
  // Gives the booth its first client number and starts its heartbeat, which must run before orders
  // that need a present console.
  await booth.call('newConsole');

  let replies = '';
  async function ask(path: string, body: object | undefined, code: number): Promise<string> {
    const answer = await booth.call('ask', path, body);
    expect(answer).toMatchObject({ code });
    // Collects refusals as well as successes, so that `said` can show whether a secret ever came
    // back in an answer.
    replies += answer.text;
    return answer.text;
  }
  return {
    network,
    lamps: stage.call,
    booth: booth.call,
    order: async (path: string, body: object = {}) => JSON.parse(await ask(path, body, 200)),
    refusal: (path: string, body: object = {}) => ask(path, body, 400),
    status: async (): Promise<CompanionStatus> => JSON.parse(await ask('/status', undefined, 200)),
    /** All that the companion has answered or printed. */
    said: () => replies + booth.peer.log,
  };
}
