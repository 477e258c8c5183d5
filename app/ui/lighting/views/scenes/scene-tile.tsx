/*
 * Shows one scene as a tile: a plain click plays it, a click with a modifier selects it, and a
 * context menu holds its edits. Playing goes through the playback controls while the engine is
 * enabled, and otherwise loads the scene into the programmer. The menu's edits are laid over
 * `desk.show` as it is when they are chosen, and the answer of the save decides whether success is
 * reported. The selection belongs to the library, which this tile only tells of clicks and drags.
 */
import { type DragEvent, type MouseEvent, useMemo, useRef } from 'react';
import { sceneLook } from '../../../../shared/lighting/looks.ts';
import type { LightingScene } from '../../../../shared/lighting/show.ts';
import { CheckBox } from '../../../kit/index.ts';
import type { MenuAction } from '../../../shell/model/context-menu.ts';
import { ControlMenuRegion } from '../../../shell/views/control-menu-host.tsx';
import { useControlMenu } from '../../../shell/views/use-control-menu.ts';
import { newLightId } from '../../engine/light-id.ts';
import { stageControl } from '../../engine/playback/stage-actions.ts';
import { loadSceneIntoProgrammer, selectLightsOfScene } from '../../engine/programmer-edits.ts';
import { lookColors } from '../../model/look-colors.ts';
import { fadeCurveLabel, palettesOf, SCENE_GONE, sceneOnStage, updateSceneFromLook } from '../../model/scenes.ts';
import { changeScene, copyName, deleteScene, lostWithScene, withScenes } from '../../model/show-edits.ts';
import { useOpenDialog } from '../dialogs/lighting-dialogs.tsx';
import { useControls } from '../playback/use-playback.ts';
import { useConsole, useReport, useShow } from '../use-desk.ts';
import { SceneSettingsDialog } from './scene-dialogs.tsx';
import css from './scenes.module.css';

type SceneTileProps = {
  readonly scene: LightingScene;
  readonly selected: boolean;
  readonly libraryActions: readonly MenuAction[];
  /**
   * `range` is true for a shift-click, which reaches from the anchor to this scene; false toggles
   * this scene alone.
   */
  readonly onSelect: (range: boolean) => void;
  /**
   * The tile does not know what is dragged along; its owner decides that from the selection.
   */
  readonly onDragStart: (drag: DragEvent) => void;
};

export function SceneTile({ scene, selected, libraryActions, onSelect, onDragStart }: SceneTileProps) {
  const desk = useConsole();
  const show = useShow();
  const { id, name, fadeMs, fadeCurve, favorite } = scene;
  const button = useRef<HTMLButtonElement>(null);
  const recall = useRecall(scene);
  // Passed as a function because the ref is still null during the first render; it is read when
  // the action runs.
  const actions = useSceneActions(scene, () => button.current);
  const colors = useMemo(() => lookColors(sceneLook(show, id)), [show, id]);
  const playing = useReport((report) => sceneOnStage(show, report) === id);
  /** A hand that plays a scene goes on with its lights: they come under the faders. No controller moves those. */
  const press = ({ ctrlKey, metaKey, shiftKey }: MouseEvent) => {
    // Returns before the recall, so that gathering a selection does not play each scene on the
    // way.
    if (ctrlKey || metaKey || shiftKey) return onSelect(shiftKey);
    selectLightsOfScene(desk, id);
    recall();
  };
  // The Select box acts on click because that event carries the shift key, and it is read-only
  // because its tick comes from the library's selection. Favorite is saved to the show directly.
  return (
    <ControlMenuRegion
      className={css.scene}
      data-selected={selected}
      data-playing={playing}
      label={name}
      detail="Lighting scene"
      actions={[...actions, ...libraryActions]}
    >
      <button
        ref={button}
        type="button"
        draggable
        aria-label={name}
        aria-current={playing}
        data-midi-learn="true"
        data-midi-id={stageControl('scene', scene).id}
        onClick={press}
        onDragStart={onDragStart}
      >
        <span className={css.colors}>
          {colors.map((color) => (
            <i key={color} style={{ background: color }} />
          ))}
        </span>
        <b>{name}</b>
        <small>
          {(fadeMs / 1000).toFixed(1)}s fade / {fadeCurveLabel(fadeCurve)}
        </small>
      </button>
      <div className={css.marks}>
        <CheckBox
          label="Select"
          aria-label={`Select scene ${name}`}
          checked={selected}
          readOnly
          onClick={({ shiftKey }) => onSelect(shiftKey)}
        />
        <CheckBox
          label="Favorite"
          aria-label={`Favorite scene ${name}`}
          checked={favorite}
          onChange={({ target }) => desk.saveLightingLibrary(changeScene(desk.show, id, { favorite: target.checked }))}
        />
      </div>
    </ControlMenuRegion>
  );
}

/** Without an engine, its levels come under the faders. */
function useRecall(scene: LightingScene): () => void {
  const desk = useConsole();
  const controls = useControls();
  return () => {
    // Asked at the click, not at render, so the choice of path fits the engine's state at that
    // moment.
    if (desk.state.get().engineEnabled) return controls.run('scene', scene);
    loadSceneIntoProgrammer(desk, scene.id);
    desk.report(`Scene "${scene.name}" loaded into programmer / output off`);
  };
}

/**
 * Builds the scene's own menu entries. Recall here skips the `selectLightsOfScene` call that a
 * click on the tile makes first.
 */
function useSceneActions(scene: LightingScene, button: () => HTMLElement | null): readonly MenuAction[] {
  const desk = useConsole();
  const openDialog = useOpenDialog();
  const menuAt = useControlMenu();
  const { id, name, favorite } = scene;

  const recall = useRecall(scene);
  // Looks the scene up again at the click, so the form starts from its current values, and a scene
  // that is gone brings a report instead of a form. The three entries that use this open the same
  // form and differ only in its title.
  const openSceneEditor = (title: string) => () => {
    const current = desk.show.scenes.find((one) => one.id === id);
    if (current) openDialog((close) => <SceneSettingsDialog scene={current} title={title} onClose={close} />);
    else desk.report(SCENE_GONE);
  };
  const update = () => {
    // Asked before the save, while the scene still follows the palettes that the message may have
    // to name. An empty answer leaves that part out.
    const left = palettesOf(desk.show, id);
    const saved = desk.attempt(SCENE_GONE, () =>
      desk.saveLightingLibrary(updateSceneFromLook(desk.show, id, desk.lookToSave)),
    );
    if (saved) desk.report(`Scene "${name}" updated and saved${left && ` / it no longer follows ${left}`}`);
  };
  const remove = () => {
    // Gathered before the delete, as the show saved afterwards no longer holds what went with the
    // scene. When nothing else is lost, the message names the scene alone.
    const lost = lostWithScene(desk.show, id);
    if (desk.saveLightingLibrary(deleteScene(desk.show, id)))
      desk.report(`Scene "${name}" deleted${lost && ` / with it ${lost}`}. Undo restores it.`);
  };
  const learn = () => {
    const control = button();
    // Finds the action by its label in the menu that belongs to the tile's button, so a change to
    // that label must be made here too. Without a button or such an action, the desk reports where
    // to go instead.
    const action = control && menuAt(control)?.actions.find(({ label }) => label === 'Learn MIDI');
    if (action) action.onSelect();
    else desk.report('Open this scene in Programmer to learn MIDI');
  };
  return [
    { label: 'Recall scene', onSelect: recall },
    { label: 'Edit scene settings', onSelect: openSceneEditor('Edit scene settings') },
    { label: 'Load into programmer', onSelect: () => loadSceneIntoProgrammer(desk, id) },
    { label: 'Update scene from current look', disabled: desk.show.fixtures.length === 0, onSelect: update },
    { label: 'Rename scene…', onSelect: openSceneEditor('Rename scene') },
    { label: 'Edit fade time…', onSelect: openSceneEditor('Edit fade time') },
    { label: 'Learn MIDI', onSelect: learn },
    {
      label: favorite ? 'Remove from favorites' : 'Add to favorites',
      onSelect: () => desk.saveLightingLibrary(changeScene(desk.show, id, { favorite: !favorite })),
    },
    {
      label: 'Duplicate scene',
      // The copy keeps the fade, curve and other fields of the scene but needs an id of its own,
      // since scenes are looked up, changed and deleted by id.
      onSelect: () =>
        desk.saveLightingLibrary(withScenes(desk.show, [{ ...scene, id: newLightId(), name: copyName(name) }])),
    },
    { label: 'Delete scene…', danger: true, onSelect: remove },
  ];
}
