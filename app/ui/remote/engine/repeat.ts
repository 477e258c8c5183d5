export const rest = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** One round after the other, with a rest between them, until the signal ends it. A round must not fail. */
export async function repeat(restMs: number, signal: AbortSignal, round: () => Promise<void>): Promise<void> {
  while (!signal.aborted) {
    await round();
    await rest(restMs);
  }
}
