import { PreviewMonitor, ProgramMonitor } from './monitors.tsx';
import { Keys, Sheet } from './parts.tsx';
import { Press } from './press.tsx';
import { TakeKeys } from './take-keys.tsx';
import { type AreaProps, usePaired } from './use-paired.ts';

/** All that a song needs, without scrolling. Each monitor has its own keys below it. */
export function LiveTab({ view }: AreaProps) {
  return (
    <Sheet
      foot={
        <>
          <PageKeys view={view} />
          <PreviewMonitor view={view} />
          <TakeKeys view={view} />
        </>
      }
    >
      <ProgramMonitor view={view} />
    </Sheet>
  );
}

function PageKeys({ view: { lyrics, mode, program: expected, pages } }: AreaProps) {
  const { link } = usePaired();
  const id = pages?.find(({ live }) => live)?.id;
  /** Names the page that is seen, which another phone may be turning too. A second tap is meant for the one after it. */
  const turn = (type: 'queue.lines.next' | 'queue.lines.previous') =>
    lyrics && mode !== 'layer'
      ? () => ({ type, expected, ...(id !== undefined && !link.isWaiting && { id }) })
      : undefined;
  return (
    <Keys>
      <Press repeats size="large" command={turn('queue.lines.previous')}>
        LINES −
      </Press>
      <Press repeats size="large" tone="air" command={turn('queue.lines.next')}>
        LINES +
      </Press>
    </Keys>
  );
}
