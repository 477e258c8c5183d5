import { lazy } from 'react';
import { tryAgain } from '../../shared/waiting.ts';

const NETWORK = { restMs: 250, forMs: 10_000 };

/**
 * A view that is loaded when it is first drawn. The browser drops what it loads when the computer's network changes, and
 * React alone never asks for it again.
 */
export const lazyView: typeof lazy = (load) => lazy(() => tryAgain(NETWORK, load));
