import { Signal } from '../../shell/signal.ts';
import type { CheckResults } from '../model/checklist-results.ts';

/** The owner goes from workspace to workspace between two results. They are never stored. */
export const checklist = () => ({ results: new Signal<CheckResults>({}), close() {} });
