/*
 * Tells the operator that streaming work goes on while its tab is hidden, and draws nothing in any
 * other case.
 */
import { isTabShown } from '../../shell/model/tabs.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { streamPipelineInUse } from '../operations/in-use.ts';

export function TabNote() {
  const worksUnseen = useSelected((state) => !isTabShown(state.workspace, 'streaming') && streamPipelineInUse(state));
  return worksUnseen && <p>Streaming: active broadcast, recording or guests.</p>;
}
