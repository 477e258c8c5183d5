import css from '../lighting.module.css';
import { StageButton } from './stage-button.tsx';
import { useChosenList } from './use-playback.ts';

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
  const { list, next } = useChosenList();
  return (
    <StageButton
      does="go"
      to="stage"
      size="large"
      tone="primary"
      title={list && `${list.name} / Next: ${next ?? 'End'}`}
      disabled={!next}
      style={{ width: 152 }}
    >
      GO
    </StageButton>
  );
}
