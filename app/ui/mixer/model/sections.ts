import { emptyRouting } from './routing.ts';

/** Local listening, before an output was chosen. */
export const emptyAudioOutput = () => ({ selected: '', feed: 'master', enabled: false, mode: 'compatibility' });

export const emptyInsertsRouting = () => ({ plugins: {}, routing: emptyRouting() });
