import koffi from 'koffi';
import { ParameterChanges, ValueQueue } from '../abi/interfaces.ts';
import { type Address, NO, ours, tell } from '../abi/objects.ts';

type Point = readonly [offset: number, value: number];
type Queue = { readonly id: number; readonly points: Point[]; readonly address: Address };

/** How parameters move within one block, on the way into a plug-in or out of it. */
export class Changes {
  /** One for each parameter that has ever moved. */
  readonly #queues = new Map<number, Queue>();
  #moved: Queue[] = [];

  readonly address = ours(ParameterChanges, {
    getParameterCount: () => this.#moved.length,
    getParameterData: (index) => this.#moved[index]?.address ?? null,
    addParameterData: (id, place) => {
      const queue = this.#queueOf(koffi.decode.uint(id));
      tell(place, 'int', this.#moved.indexOf(queue));
      return queue.address;
    },
  });

  get isEmpty(): boolean {
    return this.#moved.length === 0;
  }

  /** In the order of time. Of two at one frame the later holds. */
  add(id: number, offset: number, value: number): void {
    const { points } = this.#queueOf(id);
    if (points.at(-1)?.[0] === offset) points.pop();
    points.push([offset, value]);
  }

  /** Empties it. Answers with where each parameter has ended. */
  take(): readonly (readonly [id: number, value: number])[] {
    const moved = this.#moved;
    this.#moved = [];
    return moved.flatMap(({ id, points }) =>
      points
        .splice(0)
        .slice(-1)
        .map(([, value]) => [id, value] as const),
    );
  }

  #queueOf(id: number): Queue {
    const queue = this.#queues.get(id) ?? newQueue(id);
    this.#queues.set(id, queue);
    if (!this.#moved.includes(queue)) this.#moved.push(queue);
    return queue;
  }
}

function newQueue(id: number): Queue {
  const points: Point[] = [];
  const address = ours(ValueQueue, {
    getParameterId: () => id,
    getPointCount: () => points.length,
    getPoint(index, offset, value) {
      const point = points[index];
      if (!point) return NO;
      tell(offset, 'int', point[0]);
      return tell(value, 'double', point[1]);
    },
    addPoint: (offset, value, place) => tell(place, 'int', points.push([offset, value]) - 1),
  });
  return { id, points, address };
}
