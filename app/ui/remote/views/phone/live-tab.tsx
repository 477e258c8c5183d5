import { PreviewMonitor, ProgramMonitor } from './monitors.tsx';
import { Keys, Sheet } from './parts.tsx';
import { Press } from './press.tsx';
import { TakeKeys } from './take-keys.tsx';
import type { AreaProps } from './use-paired.ts';

/** All that a song needs, without scrolling. Each monitor has its own keys below it. */
export function LiveTab({ view }: AreaProps) {
  const { lyrics, mode, program: expected } = view;
  const isSong = lyrics && mode !== 'layer';
  return (
    <Sheet
      foot={
        <>
          <Keys>
            <Press repeats size="large" command={isSong ? { type: 'queue.lines.previous', expected } : undefined}>
              LINES −
            </Press>
            <Press
              repeats
              size="large"
              tone="air"
              command={isSong ? { type: 'queue.lines.next', expected } : undefined}
            >
              LINES +
            </Press>
          </Keys>
          <PreviewMonitor view={view} />
          <TakeKeys view={view} />
        </>
      }
    >
      <ProgramMonitor view={view} />
    </Sheet>
  );
}
