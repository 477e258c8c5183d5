import type { State } from '../../state.ts';

/** What falls silent, goes dark or off air when this console ends. */
export function endsWithConsole({ streaming, mixer, lighting }: State): readonly string[] {
  const parts: readonly (readonly [runs: boolean, name: string])[] = [
    [streaming.live || streaming.starting, 'the stream'],
    [streaming.recording || mixer.take.recording, 'the recording'],
    [streaming.guests.length > 0, 'the guests’ call'],
    [mixer.running, 'the mixer’s sound'],
    [lighting.active, 'the lights'],
  ];
  return parts.flatMap(([runs, name]) => (runs ? name : []));
}
