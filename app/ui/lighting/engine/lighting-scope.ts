import { remembered, steady } from '../../../shared/keep.ts';
import { groupLevel, showGroups } from '../../../shared/lighting/fixtures.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import type { Engines } from '../../shell/engines.ts';
import {
  catalogOf,
  doByTable,
  type RemoteArea,
  type ScopeTable,
  short,
  stillThere,
} from '../../shell/model/remote-area.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { groupLabel } from '../model/desk-state.ts';
import {
  applyRemoteChannelValue,
  buildRemoteLightingCatalog,
  listRemoteFixtureChannels,
  remotePosition,
} from '../model/remote-catalog.ts';
import { sceneOnStage } from '../model/scenes.ts';
import { REPORT_LAG_MS } from './engine-host.ts';
import { playbackControls } from './playback/playback-controls.ts';
import { NO_TIMELINE, stageControl } from './playback/stage-actions.ts';

/** Commands are fetched twice a second. A fader that is pulled on a phone would move the light in such steps. */
const GLIDE_MS = 600;

/** Scenes, masters, timelines and one light's channels. Nobody turns output on from afar. */
export function lightingScope(shell: Shell, _: Services, engines: Engines): RemoteArea {
  const stage = engines.get(playbackControls);
  const { desk } = stage;
  const catalogOfShow = remembered(buildRemoteLightingCatalog);
  let remoteFixtureId = '';
  /** From afar, and no report may tell of it yet. */
  let played = { listId: '', until: 0 };

  const isEnabled = () => isTabShown(shell.state.workspace, 'lighting') && desk.state.get().engineEnabled;
  const playback = () => desk.engine.snapshot.get()?.playback;
  const hasPlayed = (listId: string) => {
    played = { listId, until: performance.now() + REPORT_LAG_MS };
  };
  /** As the sender has seen it. What the operator has played since is another thing. */
  const listOnStage = () => (performance.now() < played.until ? played.listId : playback()?.listId);
  const remoteFixture = () => {
    const { fixtures } = desk.show;
    return (fixtures.find(({ id }) => id === remoteFixtureId) ?? fixtures[0])?.id ?? '';
  };
  const timeline = (id: string) => {
    const list = stillThere(desk.show.cueLists, id, NO_TIMELINE);
    refuseUnless(list.cues.length > 0, NO_TIMELINE);
    return list;
  };
  const pause = (listId: string, value: boolean) => {
    refuseUnless(listOnStage() === listId, 'Timeline changed; select the active timeline');
    desk.sendPlayback({ type: 'pause', listId, value });
  };

  const commands: ScopeTable<'lighting'> = {
    'light.master': ({ value }) => desk.setMaster(value, GLIDE_MS),
    'light.blackout': ({ value }) => desk.setBlackout(value),
    'light.fixture.select'({ id }) {
      remoteFixtureId = stillThere(desk.show.fixtures, id, 'Fixture is no longer available').id;
    },
    'light.channel'({ id, value, expected }) {
      refuseUnless(expected === remoteFixture(), 'Remote fixture changed; select it again');
      const programmer = applyRemoteChannelValue(desk.show, desk.workspace.programmer, expected, id, value);
      desk.setWorkspace({ programmer }, GLIDE_MS);
    },
    'light.group'({ id, value, expected }) {
      const group = showGroups(desk.show).find((_, index) => id === `group-${index}`);
      refuseUnless(
        group !== undefined && expected === short(groupLabel(group)),
        'Group changed; refresh before adjusting',
      );
      desk.setGroupLevel(group, value, GLIDE_MS);
    },
    'light.programmer.clear': () => desk.setWorkspace({ programmer: {} }),
    'light.scene'({ id }) {
      stage.run('scene', stillThere(desk.show.scenes, id, 'Scene is no longer available'));
      hasPlayed('');
    },
    'light.timeline.play'({ id }) {
      const list = timeline(id);
      const refusal = stageControl('playAnew', list).refusal(stage);
      if (refusal) throw new Refusal(refusal);
      stage.run('playAnew', list);
      hasPlayed(id);
    },
    'light.timeline.seek'({ id, value }) {
      const list = timeline(id);
      refuseUnless(id === listOnStage(), 'Timeline changed; start it before seeking');
      stage.playheads.seek(list, value, { ifOnStage: true });
    },
    'light.timeline.loop'({ id, value }) {
      const looped = { ...timeline(id), loop: value };
      const cueLists = desk.show.cueLists.map((list) => (list.id === id ? looped : list));
      refuseUnless(desk.saveLightingLibrary({ ...desk.show, cueLists }), 'Could not save timeline loop');
    },
    'light.timeline.pause': ({ id }) => pause(id, true),
    'light.timeline.resume': ({ id }) => pause(id, false),
    'light.timeline.stop'({ id }) {
      const playing = listOnStage();
      refuseUnless(id === undefined || id === playing, 'Timeline changed; refresh before stopping');
      // Whoever takes the light from afar doesn't send the service back to its first cue.
      desk.sendPlayback({ type: 'release', listId: playing, keepsPlaces: true });
    },
  };

  const handleLightingRemoteCommand: RemoteArea['execute'] = (command) => {
    refuseUnless(isEnabled(), 'Enable lighting on the computer first');
    return doByTable(commands, command);
  };

  return {
    view: steady(() => {
      const { show, workspace } = desk;
      const report = desk.engine.snapshot.get();
      const fixture = remoteFixture();
      const { items, fixtures } = catalogOfShow(show);
      const onStage = `scene:${sceneOnStage(show, report)}`;
      return {
        name: 'Lighting console',
        enabled: isEnabled(),
        master: workspace.master,
        blackout: workspace.blackout,
        ...(report && { program: short(report.activeScene) }),
        timeline: report?.playback.listId ?? '',
        paused: report?.playback.paused ?? false,
        items: items.map((item) => (item.id === onStage ? { ...item, live: true } : item)),
        fixtures,
        fixture,
        channels: listRemoteFixtureChannels(show, fixture, workspace.programmer, report?.look),
        groups: catalogOf(showGroups(show), (group, index) => ({
          id: `group-${index}`,
          name: groupLabel(group),
          value: groupLevel(workspace.groupLevels, group),
        })),
        position: report ? remotePosition(show, report) : 0,
      };
    }),
    execute: handleLightingRemoteCommand,
  };
}
