import { steady } from '../../../shared/keep.ts';
import type { Engines } from '../../shell/engines.ts';
import { catalogOf, doByTable, type RemoteArea, type ScopeTable } from '../../shell/model/remote-area.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { guestControls } from '../../streaming/engine/guests/guest-host.ts';
import { updateStreamingSettings } from '../../streaming/operations/change-streaming.ts';
import { streamPipelineInUse } from '../../streaming/operations/in-use.ts';

const MOST_GUESTS = 100;

/** The guests, and the words on the stream. Nobody starts or ends a broadcast from afar. */
export function streamingScope(shell: Shell, _: Services, engines: Engines): RemoteArea {
  const commands: ScopeTable<'streaming'> = {
    'guest.live': ({ id, value }) => guestControls(engines).setGuestLive(id, value),
    'guest.camera': () => guestControls(engines).returnToCamera(),
    'stream.library': ({ value }) => shell.run(updateStreamingSettings, { receiveLibraryFeed: value }),
  };
  const executeRemoteStreamingCommand: RemoteArea['execute'] = (command) => doByTable(commands, command);

  return {
    view: steady(() => {
      const { live, recording, settings, guests } = shell.state.streaming;
      return {
        name: 'Streaming guests',
        enabled: streamPipelineInUse(shell.state),
        live,
        recording,
        receiveLibrary: settings.receiveLibraryFeed,
        items: catalogOf(guests, ({ id, name, live }) => ({ id, name, live }), MOST_GUESTS),
      };
    }),
    execute: executeRemoteStreamingCommand,
  };
}
