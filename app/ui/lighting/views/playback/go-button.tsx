import { Button } from '../../../kit/index.ts';
import css from '../lighting.module.css';
import { useChosenList, useControls, useEngineEnabled } from './use-playback.ts';

/** What GO will do: the next cue of the list that is chosen in Cue Lists. */
export function NextCue() {
  const { list, next } = useChosenList();
  const name = next ?? 'End';
  return (
    <p className={css.next} title={list && name}>
      {list && (
        <>
          Next <b>{name}</b>
        </>
      )}
    </p>
  );
}

/** Keeps its place below every section, where a controller finds it too. */
export function GoButton() {
  const controls = useControls();
  const enabled = useEngineEnabled();
  const { list, next } = useChosenList();
  return (
    <Button
      size="large"
      tone="primary"
      title={list ? `${list.name} / Next: ${next ?? 'End'}` : 'Choose a list in Cue Lists'}
      data-midi-learn="true"
      data-midi-id="lighting-go"
      disabled={!enabled || !next}
      style={{ width: 152 }}
      onClick={() => controls.run({ kind: 'go' })}
    >
      GO
    </Button>
  );
}
