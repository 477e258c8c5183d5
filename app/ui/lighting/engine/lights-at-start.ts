import { Signal } from '../../shell/signal.ts';

/**
 * Whether a start of the program turns lighting output on by itself, as it does while the account has Output On. For
 * the status line, which also stands below the sign-in, where there is no lighting console to ask.
 */
export const lightsAtStart = new Signal(false);
