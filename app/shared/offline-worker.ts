/** The worker script that the sign-in page registers in a browser. The service has it; the desktop answers 404. */
export const offlineWorkerPath = '/offline-worker.js';
