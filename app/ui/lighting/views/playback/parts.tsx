import { useMemo, useState } from 'react';
import { sceneLook } from '../../../../shared/lighting/looks.ts';
import type { LightingLook } from '../../../../shared/lighting/show.ts';
import { TextField } from '../../../kit/index.ts';
import type { MenuAction } from '../../../shell/model/context-menu.ts';
import { lookColors } from '../../model/look-colors.ts';
import { LONGEST_NAME } from '../../model/show-edits.ts';
import { FormDialog } from '../dialogs/form-dialog.tsx';
import { useOpenDialog } from '../dialogs/lighting-dialogs.tsx';
import { useConsole, useDesk } from '../use-desk.ts';
import css from './playback.module.css';
import { useControls, useForm } from './use-playback.ts';

export function LookColors({ look }: { readonly look: LightingLook }) {
  return (
    <span className={css.colors}>
      {lookColors(look).map((color) => (
        <i key={color} style={{ background: color }} />
      ))}
    </span>
  );
}

export function SceneColors({ sceneId }: { readonly sceneId: string }) {
  const desk = useConsole();
  const scene = useDesk(({ show }) => show.scenes.find(({ id }) => id === sceneId));
  const palettes = useDesk(({ show }) => show.palettes);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are all that the look is made of
  return useMemo(() => <LookColors look={sceneLook(desk.show, sceneId)} />, [scene, palettes]);
}

/** For a list of the show's scenes. */
export const useSceneEntries = () => useDesk(({ show }) => show.scenes).map(({ id, name }) => [id, name] as const);

type NewNameFieldProps = { readonly label: string; readonly field: 'newName' | 'effectName' | 'paletteName' };

export function NewNameField({ label, field }: NewNameFieldProps) {
  const { forms } = useControls();
  return (
    <TextField
      label={label}
      maxLength={LONGEST_NAME}
      value={useForm(field)}
      onChange={({ target }) => forms.change({ [field]: target.value })}
    />
  );
}

type PromptProps = {
  readonly title: string;
  readonly value: string;
  readonly onAnswer: (answer: string) => void;
  readonly onClose: () => void;
};

function Prompt({ title, value, onAnswer, onClose }: PromptProps) {
  const [text, setText] = useState(value);
  const answer = () => {
    onClose();
    onAnswer(text.trim());
  };
  return (
    <FormDialog title={title} submit="Set" onSubmit={answer} onClose={onClose}>
      <TextField
        aria-label={title}
        value={text}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setText(target.value)}
      />
    </FormDialog>
  );
}

type NumberQuestion = { readonly title: string; readonly min: number; readonly max: number; readonly refusal: string };

/** What menu entries run that ask for one line. */
export function usePrompts() {
  const { status } = useConsole();
  const openDialog = useOpenDialog();
  const ask = (title: string, value: string, onAnswer: (answer: string) => void) => () =>
    openDialog((close) => <Prompt title={title} value={value} onAnswer={onAnswer} onClose={close} />);
  return {
    askName: (title: string, name: string, take: (name: string) => void): MenuAction['onSelect'] =>
      ask(title, name, (answer) => answer && take(answer.slice(0, LONGEST_NAME))),
    askNumber: ({ title, min, max, refusal }: NumberQuestion, value: number, take: (value: number) => void) =>
      ask(title, String(value), (answer) =>
        answer && Number(answer) >= min && Number(answer) <= max ? take(Number(answer)) : status.fail(refusal),
      ),
  };
}
