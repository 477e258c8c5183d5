/*
 * Two forms of the scene library: one for a scene's name, fade, curve and favorite mark, the other
 * for a folder's name. Each copies its values into local state when it mounts and writes nothing
 * before submit. A submit closes the form only if the save succeeded; otherwise it stays open with
 * a message and the typed values. The scene form saves through the desk itself, while the folder
 * form leaves that to its caller's `onSave`.
 */
import { useState } from 'react';
import type { LightingScene, SceneFolder } from '../../../../shared/lighting/show.ts';
import { CheckBox, NumberField, Row, TextField } from '../../../kit/index.ts';
import { changeScene, LONGEST_NAME } from '../../model/show-edits.ts';
import { FormDialog } from '../dialogs/form-dialog.tsx';
import { FadeCurveChoice } from '../fade-curve-choice.tsx';
import { useConsole } from '../use-desk.ts';

type SceneSettingsProps = { readonly scene: LightingScene; readonly title: string; readonly onClose: () => void };

/**
 * `scene` is the state at opening, but `desk.show` is read at submit, so the edit is laid over the
 * show as it is by then.
 */
export function SceneSettingsDialog({ scene, title, onClose }: SceneSettingsProps) {
  const desk = useConsole();
  const [name, setName] = useState(scene.name);
  // Seconds for the field, milliseconds in the scene: 1500 is edited as 1.5 and saved as 1500
  // again.
  const [seconds, setSeconds] = useState(scene.fadeMs / 1000);
  // A scene without a curve is shown as linear, and saving then writes that curve into it.
  const [fadeCurve, setFadeCurve] = useState(scene.fadeCurve ?? 'linear');
  const [favorite, setFavorite] = useState(scene.favorite);
  const [error, setError] = useState('');

  const saveSceneSettings = () => {
    // Trimmed before the check below, so a name of nothing but spaces counts as empty. The fade
    // becomes whole milliseconds: 2.7182 seconds is saved as 2718.
    const settings = { name: name.trim(), fadeMs: Math.round(seconds * 1000), fadeCurve, favorite };
    // The scene can vanish while the form is open. This comes first, since no correction of the
    // fields would help then.
    if (!desk.show.scenes.some(({ id }) => id === scene.id)) {
      setError('Scene or account changed. Close and reopen this editor.');
    } else if (!settings.name || seconds < 0 || seconds > 60) {
      // The form is marked `noValidate`, so the limits on the fields are checked here as well.
      // Both 0 and 60 seconds are accepted.
      setError('Enter a scene name and a fade from 0 to 60 seconds.');
    } else if (desk.saveLightingLibrary(changeScene(desk.show, scene.id, settings))) {
      desk.report(`Scene "${settings.name}" settings saved`);
      onClose();
    } else {
      setError('Scene could not be saved. Check the lighting status and try again.');
    }
  };
  return (
    <FormDialog
      title={title}
      submit="Save scene settings"
      noValidate
      error={error}
      onSubmit={saveSceneSettings}
      onClose={onClose}
    >
      <TextField
        label="Scene name"
        aria-label="Edit scene name"
        required
        maxLength={LONGEST_NAME}
        value={name}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setName(target.value)}
      />
      <Row>
        <NumberField
          grow
          loose
          label="Fade seconds"
          aria-label="Edit scene fade seconds"
          min={0}
          max={60}
          step={0.001}
          value={seconds}
          onValue={setSeconds}
        />
        <FadeCurveChoice name="Edit scene fade curve" value={fadeCurve} onValue={setFadeCurve} />
      </Row>
      <CheckBox
        label="Favorite"
        aria-label="Edit scene favorite"
        checked={favorite}
        onChange={({ target }) => setFavorite(target.checked)}
      />
    </FormDialog>
  );
}

type FolderDialogProps = {
  /** Absent: a new one. */
  readonly folder?: SceneFolder;
  /** Whether it was saved. */
  readonly onSave: (name: string) => boolean;
  readonly onClose: () => void;
};

export function FolderDialog({ folder, onSave, onClose }: FolderDialogProps) {
  const [name, setName] = useState(folder?.name ?? 'New folder');
  const [error, setError] = useState('');
  // An empty name never reaches `onSave`, and "  Front " arrives there as "Front". The boolean
  // that comes back chooses between closing and the message.
  const save = () => {
    if (!name.trim()) setError('Enter a folder name');
    else if (onSave(name.trim())) onClose();
    else setError('Folder could not be saved. Check lighting status.');
  };
  return (
    <FormDialog
      title={folder ? 'Rename folder' : 'New folder'}
      name={folder ? 'Rename scene folder' : 'Create scene folder'}
      submit="Save folder"
      error={error}
      onSubmit={save}
      onClose={onClose}
    >
      <TextField
        label="Folder name"
        aria-label="Scene folder name"
        required
        maxLength={LONGEST_NAME}
        value={name}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setName(target.value)}
      />
    </FormDialog>
  );
}
