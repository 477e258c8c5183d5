/** An error whose message is one sentence for the operator. Any other error is a fault of ours. */
export class Refusal extends Error {
  override readonly name = 'Refusal';
}
