import { messageOf, Refusal, type RefusalCode, refusalCodeOf } from '../../../../shared/refusal.ts';

/** The companion answered, and said no. */
export class CompanionHttpError extends Refusal {
  readonly status: number;

  constructor(status: number, sentence: string, code?: RefusalCode) {
    super(sentence, code);
    this.status = status;
  }
}

/** No answer came. */
export class CompanionTransportError extends Error {
  constructor(cause: unknown) {
    super('The network request to the lighting companion failed or timed out', { cause });
  }
}

const wordings: { readonly [code in RefusalCode]?: string } = {
  'lights-taken':
    'Another open console tab owns this companion. Disconnect that tab or close it, then click Reconnect companion. No connection was taken over.',
  'console-unpaired':
    'The installed companion needs an update for automatic connection. Use Advanced recovery to download the current Lighting companion, then reopen it and choose Find interfaces.',
};

/** What the operator can do about a connection that failed. `otherwise`: of a failure without a word. */
export function describeCompanionError(problem: unknown, otherwise?: string): string {
  if (problem instanceof CompanionTransportError) {
    return 'The lighting companion is not responding. Start the installed companion on this computer, then click Reconnect companion.';
  }
  const code = refusalCodeOf(problem);
  return (code && wordings[code]) ?? messageOf(problem, otherwise);
}
