import { clamp } from '../clamp.ts';
import { isRecord, type Loose } from '../record.ts';
import { Refusal, refuseUnless } from '../refusal.ts';
import { DmxWriter, type Universes } from './dmx.ts';
import { RunningEffects } from './effects.ts';
import { type GroupLevels, showGroups } from './fixtures.ts';
import { readLightingShow } from './parse-show.ts';
import { Playback } from './playback.ts';
import type { LightingEngineSnapshot, LightingSnapshotData } from './protocol.ts';
import { Rig } from './rig.ts';
import type { LightingLook, LightingShow } from './show.ts';
import { isSpeed, isTempo, validateLightingSnapshot } from './snapshot.ts';
import { refuseMessages, validateLook } from './validate-show.ts';
import { isUnitNumber } from './values.ts';

/** Out of a blackout the lights rise, and don't snap. */
const RAMP_MS = 500;

const timelineCommands: readonly unknown[] = ['global-snapshot', 'show', 'scene', 'release', 'cue', 'pause'];

/** What comes and goes with a show. */
type Loaded = {
  readonly rig: Rig;
  readonly dmx: DmxWriter;
  readonly playback: Playback;
  programmer: ReadonlyMap<number, number>;
  groupMasters: GroupLevels;
};

/** What the commands do, and what the lights show at a given time. A refused command changes nothing on stage. */
export class ShowPlayer {
  /** Grows with each command that may move a timeline. */
  generation = 0;
  private loaded: Loaded | undefined;
  private readonly effects = new RunningEffects();
  private master = 1;
  private blackout = false;
  private blackoutReleasedAt = Number.NEGATIVE_INFINITY;

  get show(): LightingShow | undefined {
    return this.loaded?.playback.show;
  }

  advanceEffects(ms: number): void {
    if (!this.loaded?.playback.paused) this.effects.advance(ms);
  }

  applyLightingCommand(command: unknown, now: number): void {
    refuseUnless(isRecord(command), 'Invalid lighting command');
    if (this.ignores(command, now)) return;
    if (timelineCommands.includes(command.type)) {
      this.generation++;
      if (this.loaded) this.loaded.playback.completedCycles = 0;
    }
    this.carryOut(command, now);
  }

  /** Nothing without a show. */
  frameAt(now: number): Universes | undefined {
    const { loaded } = this;
    loaded?.playback.advanceFollowCues(now);
    const darkness = this.blackout ? 'blackout' : 'none';
    return loaded?.dmx.buildDmxUniverses(this.levelsAt(loaded, now), this.masterAt(now), darkness);
  }

  /** Heads stay where they are, and nothing shines. */
  darkFrameAt(now: number): Universes | undefined {
    return this.loaded?.dmx.buildDmxUniverses(this.levelsAt(this.loaded, now), 0, 'dark');
  }

  reportAt(now: number) {
    const universes = this.frameAt(now);
    if (!this.loaded || !universes) return undefined;
    const { rig, playback, groupMasters } = this.loaded;
    const { phases, speed, tempo } = this.effects;
    const state = playback.stateAt(now);
    const stage: Omit<LightingEngineSnapshot, 'playback' | 'timelineClock' | 'telemetry'> = {
      look: rig.lookOf(this.levelsAt(this.loaded, now)),
      groupMasters,
      universes: Object.fromEntries([...universes].map(([number, bytes]) => [number, Array.from(bytes)])),
      activeScene: state.activeScene,
      blackout: this.blackout,
      master: this.masterAt(now),
      masterTarget: this.master,
      listId: state.listId,
      cueIndex: state.cueIndex,
      paused: state.paused,
      activeEffects: phases.map(([id]) => id),
      speed,
      tempo,
    };
    return { playback: { ...state, effectPhases: phases, speed, tempo }, timeline: playback.timelineAt(now), stage };
  }

  private levelsAt({ rig, playback, programmer }: Loaded, now: number) {
    const levels = playback.currentFadeLook(now);
    this.effects.paint(rig, levels);
    for (const [cell, level] of programmer) levels[cell] = level;
    return levels;
  }

  private masterAt(now: number): number {
    return this.master * clamp((now - this.blackoutReleasedAt) / RAMP_MS, 0, 1);
  }

  /** A pause or release that is meant for another list, or a pause that changes nothing. */
  private ignores({ type, listId, value }: Loose, now: number): boolean {
    if (type !== 'pause' && type !== 'release') return false;
    const playback = this.loaded?.playback;
    if (type === 'pause') playback?.advanceFollowCues(now);
    if (listId !== undefined && listId !== (playback?.listId ?? '')) return true;
    if (type === 'release' || value === undefined) return false;
    refuseUnless(typeof value === 'boolean', 'Invalid pause state');
    return value === (playback?.paused ?? false);
  }

  private carryOut(command: Loose, now: number): void {
    const { value } = command;
    switch (command.type) {
      case 'show':
        this.load(readLightingShow(command.show));
        break;
      case 'global-snapshot':
        this.restore(validateLightingSnapshot(command.data), now);
        break;
      case 'scene-library-add': {
        const { playback } = this.needed();
        playback.show = readLightingShow({ ...playback.show, scenes: [...playback.show.scenes, command.scene] });
        break;
      }
      case 'programmer': {
        const loaded = this.needed();
        refuseMessages(validateLook(loaded.playback.show, command.look, 'Programmer'));
        loaded.programmer = loaded.rig.cellsOf(command.look as LightingLook);
        break;
      }
      case 'scene': {
        const { playback } = this.needed();
        const scene = playback.show.scenes.find(({ id }) => id === command.id);
        refuseUnless(scene !== undefined, 'Scene not found');
        playback.recall(scene, now);
        break;
      }
      case 'release':
        this.needed().playback.release(now);
        this.effects.stopAll();
        break;
      case 'cue': {
        const list = this.show?.cueLists.find(({ id }) => id === command.listId);
        refuseUnless(list !== undefined, 'Cue list not found');
        this.needed().playback.step(list, command.operation, command.index, now);
        break;
      }
      case 'pause':
        this.loaded?.playback.togglePause(now);
        break;
      case 'effect': {
        const effect = this.show?.effects.find(({ id }) => id === command.id);
        refuseUnless(effect !== undefined && typeof command.active === 'boolean', 'Effect not found');
        if (command.active) this.effects.start(effect);
        else this.effects.stop(effect.id);
        break;
      }
      case 'tempo':
        refuseUnless(isTempo(value), 'Invalid tempo override');
        this.effects.tempo = value;
        break;
      case 'speed':
        refuseUnless(isSpeed(value), 'Invalid speed master');
        this.effects.speed = value;
        break;
      case 'group-master': {
        const group = this.show && showGroups(this.show).find((name) => name === command.group);
        refuseUnless(group !== undefined && isUnitNumber(value), 'Invalid group master');
        this.setGroupMasters({ ...this.needed().groupMasters, [group]: value });
        break;
      }
      case 'master':
        refuseUnless(isUnitNumber(value), 'Invalid grand master');
        this.master = value;
        break;
      case 'blackout':
        refuseUnless(typeof value === 'boolean', 'Invalid blackout state');
        if (this.blackout && !value) this.blackoutReleasedAt = now;
        this.blackout = value;
        break;
      default:
        throw new Refusal('Unknown lighting command');
    }
  }

  private needed(): Loaded {
    refuseUnless(this.loaded !== undefined, 'Load a show first');
    return this.loaded;
  }

  private load(show: LightingShow): Loaded {
    const rig = new Rig(show);
    const [dmx, playback] = [new DmxWriter(rig), new Playback(show, rig)];
    this.loaded = { rig, dmx, playback, programmer: new Map(), groupMasters: {} };
    this.effects.stopAll();
    return this.loaded;
  }

  private restore({ show, workspace, playback }: LightingSnapshotData, now: number): void {
    const loaded = this.load(show);
    loaded.programmer = loaded.rig.cellsOf(workspace.programmer);
    this.setGroupMasters(workspace.groupLevels);
    this.master = workspace.master;
    this.blackout = workspace.blackout;
    this.blackoutReleasedAt = Number.NEGATIVE_INFINITY;
    this.effects.speed = playback?.speed ?? 1;
    this.effects.tempo = playback?.tempo ?? null;
    if (playback) loaded.playback.restore(playback, now);
    for (const [id, phase] of playback?.effectPhases ?? []) {
      const effect = show.effects.find((one) => one.id === id);
      if (effect) this.effects.start(effect, phase);
    }
  }

  private setGroupMasters(levels: GroupLevels): void {
    const loaded = this.needed();
    loaded.groupMasters = levels;
    loaded.dmx.applyGroupMasters(levels);
  }
}
