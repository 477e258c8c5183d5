import { Button, type ButtonProps } from '../../../kit/index.ts';
import type { MenuAction } from '../../../shell/model/context-menu.ts';
import { type StageActionName, stageControl, type TargetOf } from '../../engine/playback/stage-actions.ts';
import { useControls, useStage } from './use-playback.ts';

type StageButtonProps<Does extends StageActionName> = Omit<ButtonProps, 'onClick'> & {
  readonly does: Does;
  readonly to: TargetOf<Does>;
};

/** Asks the stage for something. While that can't be done it is grey, and tells why; a pad learns it by its id. */
export function StageButton<Does extends StageActionName>(props: StageButtonProps<Does>) {
  const { does, to, disabled = false, title, ...button } = props;
  const controls = useControls();
  const control = stageControl(does, to);
  const refusal = useStage(control.refusal);
  return (
    <Button
      data-midi-learn={control.isLearnable || undefined}
      data-midi-id={control.id}
      {...button}
      title={refusal ?? title}
      disabled={disabled || refusal !== undefined}
      onClick={() => control.run(controls)}
    />
  );
}

/** The same as an entry of a menu. */
export function useStageEntry<Does extends StageActionName>(label: string, does: Does, to: TargetOf<Does>): MenuAction {
  const controls = useControls();
  const control = stageControl(does, to);
  const disabled = useStage(control.refusal) !== undefined;
  return { label, disabled, onSelect: () => void control.run(controls) };
}
