import { Endings } from '../../../shared/endings.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import type { Engines } from '../../shell/engines.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { Shell } from '../../shell/shell.ts';
import { isProgramShown } from '../model/program-shown.ts';
import { outputWindows } from './output-windows.ts';

const place = { workspace: 'live', panel: 'live-preview' } as const;
const lostDisplay: Trouble = { sentence: 'Program’s display is gone', tone: 'error', place };
const closed: Trouble = { sentence: 'No display shows Program: its window was closed', tone: 'error', place };
const notSent: Trouble = { sentence: 'No window shows Program. Press Send Program', tone: 'warn', place };

/** At the desk nobody sees the projector. Ends with the returned function. */
export function tellOfLostProgram(shell: Shell, engines: Engines): () => void {
  const { placement, isProgramClosed, open } = engines.get(outputWindows);
  const { tell } = engines.get(troubles);
  const find = (): readonly Trouble[] => {
    if (isProgramClosed.get()) return [closed];
    if (placement.isProgramWaiting.get()) return [lostDisplay];
    return isProgramShown(open.get(), shell.state.outputs.channels) ? [] : [notSent];
  };
  const look = () => tell('projector', find());
  look();
  return new Endings([
    ...[placement.isProgramWaiting, isProgramClosed, open].map((signal) => signal.subscribe(look)),
    shell.watch(({ outputs }) => outputs.channels, look),
  ]).end;
}
