/** The status line gives a parser's or a disk's own words too: the operator mends a file by them. */
export const messageOf = (problem: unknown, fallback: string): string =>
  (problem instanceof Error && problem.message) || fallback;
