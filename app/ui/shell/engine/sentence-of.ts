import { Refusal } from '../../../shared/refusal.ts';

/** What the operator reads of a failure. A fault of ours goes to the console, and the fallback stands for it. */
export function sentenceOf(problem: unknown, fallback: string): string {
  if (problem instanceof Refusal) return problem.message;
  console.error(problem);
  return fallback;
}
