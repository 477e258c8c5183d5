import { PROGRAM_STATE_KEY } from './model/program-message.ts';
import { RELAY_IDS_KEY } from './model/relay.ts';

export { ProgramOutputPage } from './views/program-output-page.tsx';

/** All that an output window reads of the store. */
export const storedKeys = [PROGRAM_STATE_KEY, RELAY_IDS_KEY];
