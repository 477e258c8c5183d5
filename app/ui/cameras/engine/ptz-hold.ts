import type { PtzMove, PtzVelocity } from '../../../shared/ptz.ts';
import { randomUuid } from '../../shell/engine/moment.ts';

/** The host stops a camera 650 ms after it has last heard of the hold: a console that freezes leaves none turning. */
const REPEAT_MS = 180;

type Line = {
  send(request: PtzMove | { readonly op: 'stop'; readonly id: string }): Promise<unknown>;
  onRefusal(problem: unknown): void;
};

/** Moves a camera until the returned function is called, or a move is refused. */
export function startPtzMove(id: string, velocity: PtzVelocity, { send, onRefusal }: Line): () => void {
  const gesture = randomUuid();
  let isHeld = true;
  let isPending = false;

  async function move(begin: boolean): Promise<void> {
    if (isPending) return;
    isPending = true;
    try {
      await send({ op: 'move', id, gesture, begin, ...velocity });
    } catch (problem) {
      if (isHeld) onRefusal(problem);
      stopPtzMove();
    }
    isPending = false;
  }

  function stopPtzMove(): void {
    if (!isHeld) return;
    isHeld = false;
    clearInterval(repeat);
    // A stop that fails comes back as the camera's warning.
    send({ op: 'stop', id }).catch(() => {});
  }

  const repeat = setInterval(() => void move(false), REPEAT_MS);
  void move(true);
  return stopPtzMove;
}
