import type { State } from '../../state.ts';
import type { Operation } from '../operation.ts';

export type Successor = State['project']['successor'];

export const nameSuccessor: Operation<[successor: Successor]> = (state, _, successor) => ({
  state: { ...state, project: { ...state.project, successor } },
});
