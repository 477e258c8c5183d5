import { Refusal } from './refusal.ts';

/** The reader's own words are the refusal: the operator mends a file by them. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (problem) {
    throw problem instanceof SyntaxError ? new Refusal(problem.message) : problem;
  }
}
