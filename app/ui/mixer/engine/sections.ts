import { asRecord } from '../../../shared/record.ts';
import { validateVst3Chains } from '../../../shared/vst3-chains.ts';
import type { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import { currentMoment } from '../../shell/engine/moment.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { Shell } from '../../shell/shell.ts';
import { type AudioOutputSection, isAudioOutputFrame, validateAudioOutputSection } from '../model/audio-output.ts';
import { stripName } from '../model/mixer-state.ts';
import { validateRouting } from '../model/routing.ts';
import { isPluginsAndRouting, newProjectRouting, type PluginsAndRouting } from '../model/sections.ts';
import { keptRouting, keptRoutingOf } from '../model/stored-routing.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { recallDesk } from '../operations/recall.ts';
import type { OutputMonitor } from './output-monitor.ts';

export const routingSection = (shell: Shell, rack: Vst3Rack): SnapshotParticipant<PluginsAndRouting> => ({
  renew: isPluginsAndRouting.renew,
  phase: 1,
  optional: true,
  prepareCapture: () => rack.state(),
  capture: () => ({ plugins: shell.state.mixer.plugins, ...keptRouting(shell.state.mixer.routing) }),
  validate(section) {
    validateVst3Chains(asRecord(section).plugins);
    validateRouting(asRecord(section).routing);
  },
  blank: () => newProjectRouting(currentMoment().newId),
  restore({ plugins, ...kept }) {
    // What was deleted from another setup has no place in this one.
    shell.run(changeMixer, { deletedTrack: null, mutedWith: {} });
    shell.run(recallDesk, { plugins, routing: keptRoutingOf(kept) });
    return rack.restore((stripId) => stripName(shell.state.mixer, stripId));
  },
});

export const audioOutputSection = (monitor: OutputMonitor): SnapshotParticipant<AudioOutputSection> => ({
  renew: isAudioOutputFrame.renew,
  phase: 1,
  capture: () => monitor.captureAudioOutputSection(),
  validate: validateAudioOutputSection,
  blank: (section) => ({ ...section, enabled: false }),
  restore: (section) => monitor.restoreAudioOutputSection(section),
});
