import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { HelperDoor, PageHelper } from '../shared/helper-door.ts';
import type { Proof } from './secret.ts';

export const GREETING_PATH = '/greeting';
/** In which the caller sends what the answer must prove. */
export const CHALLENGE_HEADER = 'X-Corvellan-Challenge';
/** Which run of the helper answers, and that it knows the secret. */
export const RUN_HEADER = 'X-Corvellan-Run';
export const PROOF_HEADER = 'X-Corvellan-Proof';

const GREETING_MS = 1200;
/** One for each of a few people who have left the program open on this computer. */
const PORTS = 5;
const NEXT_PORT = 10;

/** With this code a helper ends when others hold all of them. */
export const NO_PORT = 98;

/** Where a helper may listen, in the order in which it tries. */
export const portsFrom = (first: number): readonly number[] =>
  Array.from({ length: PORTS }, (_, at) => first + at * NEXT_PORT).filter((port) => port <= 65_535);

/** The port is part of it: whoever holds another one can't pass the question on to the true helper. */
export const answerTo = (challenge: string, prove: Proof, name: PageHelper, port: number, run: string): string =>
  prove('greeting', name, port, run, challenge);

export const doorOf = (prove: Proof, port: number, run: string): HelperDoor => ({
  address: `http://127.0.0.1:${port}`,
  key: prove('key', run),
  seal: prove('seal', run),
});

/** Where this data folder's helper answers. Whoever else listens there is told nothing. */
export function findHelper(name: PageHelper, firstPort: number, prove: Proof): Promise<HelperDoor | undefined> {
  return Promise.any(portsFrom(firstPort).map((port) => greet(name, port, prove))).catch(() => undefined);
}

/** Fails unless it proves to be that helper. */
export async function greet(name: PageHelper, port: number, prove: Proof): Promise<HelperDoor> {
  const challenge = randomBytes(32).toString('hex');
  const { headers, body } = await fetch(`http://127.0.0.1:${port}${GREETING_PATH}`, {
    headers: { [CHALLENGE_HEADER]: challenge },
    redirect: 'error',
    signal: AbortSignal.timeout(GREETING_MS),
  });
  // A stranger's answer may be endless.
  await body?.cancel();
  const run = headers.get(RUN_HEADER) ?? '';
  if (!isSame(headers.get(PROOF_HEADER) ?? '', answerTo(challenge, prove, name, port, run))) {
    throw new Error(`Port ${port} belongs to another program`);
  }
  return doorOf(prove, port, run);
}

/** Takes as long for a near miss as for a wild guess. */
export function isSame(given: string, expected: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}
