import { Refusal } from '../../../shared/refusal.ts';
import type { RemoteCommandType } from '../../../shared/remote-command.ts';
import { selectCompositeLayer } from '../../compositor/operations/layers.ts';
import type { MasterEffectItem } from '../../program/model/effects.ts';
import { changeProgram } from '../../program/operations/change-program.ts';
import { applyTimerActionEverywhere } from '../../program/operations/live-actions.ts';
import {
  restartLayers,
  setLiveMode,
  swapLiveLayer,
  toggleLayerPlayback,
  updateLiveLayer,
} from '../../program/operations/live-layers.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { type CommandTable, stillThere } from '../../shell/model/remote-area.ts';
import type { Moment, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { timersOf } from '../model/live-view.ts';

/** The layer preview and its master effects. `revision` names that preview as it is now. */
export function layerCommands(
  state: State,
  moment: Moment,
  revision: string,
): CommandTable<Extract<RemoteCommandType, `${'live' | 'layer' | 'effect'}.${string}`>, Outcome> {
  const { program } = state;
  const effects = program.previewMasterEffects;

  function mustBeInLayers(): void {
    if (program.liveTabMode !== 'layer') throw new Refusal('Switch to Layers first');
  }

  function layer(id: string): string {
    mustBeInLayers();
    return stillThere(program.liveLayerDraftLayers, id, 'Layer is no longer available').id;
  }

  function changeEffect(id: string, part: Partial<MasterEffectItem>): Outcome {
    const effect = stillThere(effects.items, id, 'Effect is no longer available');
    const items = effects.items.map((item) => (item === effect ? { ...item, ...part } : item));
    return changeProgram(state, { previewMasterEffects: { ...effects, items } });
  }

  return {
    'live.mode': ({ value }) => setLiveMode(state, moment, value),
    'layer.select': ({ id }) => selectCompositeLayer(state, moment, layer(id)),
    'layer.visible': ({ id, value }) => updateLiveLayer(state, moment, layer(id), { enabled: value }),
    'layer.opacity': ({ id, value }) => updateLiveLayer(state, moment, layer(id), { opacity: value * 100 }),
    'layer.move': ({ id, value }) => swapLiveLayer(state, moment, layer(id), value),
    'layer.take'({ expected }) {
      mustBeInLayers();
      if (expected !== revision) throw new Refusal('Layer preview changed; review before Take');
      return takeSelected(state, moment);
    },
    'layer.playback'({ value }) {
      mustBeInLayers();
      return value === program.liveLayerTransport.playing ? {} : toggleLayerPlayback(state, moment);
    },
    'layer.restart'() {
      mustBeInLayers();
      return restartLayers(state, moment);
    },
    'layer.timer'({ id, value }) {
      mustBeInLayers();
      const timer = stillThere(timersOf(program), id, 'Timer is no longer available');
      // The sender sees the layer preview, whichever copy the operator is editing.
      return applyTimerActionEverywhere(state, moment, timer, value, { in: 'layer-mode' });
    },
    'effect.enabled': ({ id, value }) => changeEffect(id, { enabled: value }),
    'effect.amount': ({ id, value }) => changeEffect(id, { amount: value }),
    'effect.bypass': ({ value }) => changeProgram(state, { previewMasterEffects: { ...effects, bypass: value } }),
  };
}
