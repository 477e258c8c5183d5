type Turn = (knob: number, value: number) => void;

/**
 * Sends what is turned, one value at a time. Meanwhile only the newest of each knob waits: a plug-in that is slow to draw
 * its knobs would be flooded, and the host then refuses its sound too.
 */
export function knobTurner(send: (...turn: Parameters<Turn>) => Promise<void>): Turn {
  const waiting = new Map<number, number>();
  let isSending = false;
  return async (knob, value) => {
    waiting.set(knob, value);
    if (isSending) return;
    isSending = true;
    // One that is turned while it is sent comes round again.
    for (const [next, newest] of waiting) {
      waiting.delete(next);
      await send(next, newest);
    }
    isSending = false;
  };
}
