import type { State } from '../../state.ts';

/** What falls silent or off air with this window, even where another console takes the service over. */
export function endsWithWindow({ streaming, mixer }: State): readonly string[] {
  const parts: readonly (readonly [runs: boolean, name: string])[] = [
    [streaming.live || streaming.starting, 'the stream'],
    [streaming.recording || mixer.take.recording, 'the recording'],
    [streaming.guests.length > 0, 'the guests’ call'],
    [mixer.running, 'the mixer’s sound'],
  ];
  return parts.flatMap(([runs, name]) => (runs ? name : []));
}

/** What falls silent, goes dark or off air when this console ends. */
export const endsWithConsole = (state: State): readonly string[] => [
  ...endsWithWindow(state),
  ...(state.lighting.active ? ['the lights'] : []),
];
