import { showGroups } from '../../../../shared/lighting/fixtures.ts';
import { type UnseenControl, unseenControls } from '../../../control/engine/unseen-controls.ts';
import type { Area } from '../../../shell/area.ts';
import { groupLabel } from '../../model/desk-state.ts';
import type { MidiAction } from '../../model/playback/midi-mappings.ts';
import { type LightingConsole, lightingConsole } from '../lighting-console.ts';
import { recallScene } from '../programmer-edits.ts';
import { type PlaybackControls, playbackControls } from './playback-controls.ts';
import { Playheads } from './playheads.ts';

type Desk = {
  readonly console: LightingConsole;
  readonly controls: PlaybackControls;
  readonly playheads: Playheads;
};

type Work = { readonly label: string; readonly run?: () => void; readonly set?: (level: number) => void };

const action = ({ controls }: Desk, label: string, kind: MidiAction['kind']): Work => ({
  label,
  run: () => controls.run({ kind }),
});

/** By the ids of the buttons. What follows the last hyphen of some is the id of what they play. */
const byId: readonly (readonly [id: RegExp, work: (desk: Desk, target: string) => Work | undefined])[] = [
  [/^lighting-go$/, (desk) => action(desk, 'GO', 'go')],
  [/^lighting-pause-toggle$/, (desk) => action(desk, 'Pause', 'pause')],
  [
    /^lighting-blackout-toggle$/,
    ({ console }) => ({ label: 'Blackout', run: () => console.setBlackout(!console.workspace.blackout) }),
  ],
  [/^lighting-group-(.*)$/, ({ console }, group) => groupMaster(console, group)],
  [
    /^scene-(.+)$/,
    ({ console }, id) => {
      const scene = console.show.scenes.find((one) => one.id === id);
      return scene && { label: scene.name, run: () => recallScene(console, id) };
    },
  ],
  [
    /^effect-(.+)$/,
    ({ console, controls }, id) => {
      const effect = console.show.effects.find((one) => one.id === id);
      return effect && { label: effect.name, run: () => controls.run({ kind: 'effect', target: id }) };
    },
  ],
  [
    /^lighting-timeline-play-(.+)$/,
    ({ console, playheads }, id) => {
      const list = console.show.cueLists.find((one) => one.id === id);
      const play = () => {
        playheads.follow();
        if (list) playheads.play(list);
      };
      return list && { label: `${list.name} play`, run: play };
    },
  ],
];

/** By their labels, where a control has no id of its own. */
function byLabel(desk: Desk, label: string): Work | undefined {
  const { console } = desk;
  if (label === 'Lighting grand master') return { label, set: console.setMaster };
  if (label === 'Release playback' || label === 'Release all') return action(desk, label, 'release');
  if (label === 'GO') return action(desk, label, 'go');
  if (label === 'Back') return action(desk, label, 'back');
  const group = showGroups(console.show).find((one) => groupMasterLabel(one) === label);
  return group === undefined ? undefined : groupMaster(console, group);
}

export const groupMasterLabel = (group: string): string => `${groupLabel(group)} intensity master`;

function groupMaster(console: LightingConsole, group: string): Work | undefined {
  if (!showGroups(console.show).includes(group)) return undefined;
  return { label: groupMasterLabel(group), set: (level) => console.setGroupLevel(group, level) };
}

/** A control that was taught by its label goes by its scope, its element and that label. */
function labelIn(id: string): string | undefined {
  const [, scope, label] = /^\["(lighting[-:][^"]*)",.*,"([^"]+)"\]$/.exec(id) ?? [];
  return scope && label;
}

/** The lights have their hands on the controller also while the operator runs the words. */
export const playUnseen: NonNullable<Area['start']> = (_, __, engines) => {
  const console = engines.get(lightingConsole);
  const desk: Desk = { console, controls: engines.get(playbackControls), playheads: new Playheads(console) };
  const isOn = () => console.state.get().engineEnabled;

  return engines.get(unseenControls).add((id): UnseenControl | undefined => {
    const label = labelIn(id);
    const [work] = label
      ? [byLabel(desk, label)]
      : byId.flatMap(([form, workOf]) => {
          const found = form.exec(id);
          return found ? [workOf(desk, found[1] ?? '')] : [];
        });
    if (!work) return undefined;
    const { set, run } = work;
    return {
      label: work.label,
      kind: set ? 'continuous' : 'trigger',
      enabled: isOn,
      apply: (value) => (set ? set(value / 127) : run?.()),
    };
  });
};
