import type { ProgramState } from '../model/program-state.ts';

export function OutputPreview({ title, program, live }: { title: string; program: ProgramState; live?: boolean }) {
  return (
    <div style={{ height: '100%', border: `${live ? 6 : 2}px solid var(${live ? '--program' : '--preview'})` }}>
      <header style={{ fontSize: 24, height: 66, lineHeight: '66px', padding: '0 16px' }}>
        {title} {live ? 'LIVE' : 'READY'}
      </header>
      <pre style={{ fontSize: 28 }}>{program.blackout ? '' : program.cue.content}</pre>
    </div>
  );
}
