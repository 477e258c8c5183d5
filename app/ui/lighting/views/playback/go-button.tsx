import { Button } from '../../../kit/index.ts';
import { useChosenList, useControls, useEngineEnabled } from './use-playback.ts';

/** Of the list that is chosen in Cue Lists. It keeps its place below every section, where a controller finds it too. */
export function GoButton() {
  const controls = useControls();
  const enabled = useEngineEnabled();
  const { list, next } = useChosenList();
  return (
    <Button
      size="large"
      tone="primary"
      title={list ? `${list.name} / Next: ${next?.name ?? 'End'}` : 'Choose a list in Cue Lists'}
      data-midi-learn="true"
      data-midi-id="lighting-go"
      disabled={!enabled || !next}
      style={{ width: 96 }}
      onClick={() => controls.run({ kind: 'go' })}
    >
      GO
    </Button>
  );
}
