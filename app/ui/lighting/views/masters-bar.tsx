import { Slider } from '../../kit/index.ts';
import css from './lighting.module.css';
import { GoButton, NextCue } from './playback/go-button.tsx';
import { RunningEffects } from './playback/running-effects.tsx';
import { StageButton } from './playback/stage-button.tsx';
import { useConsole, useReport, useWorkspace } from './use-desk.ts';

/** In the same place in every section, and so a controller works it in every section. */
export function MastersBar() {
  const desk = useConsole();
  const percent = Math.round(useWorkspace('master') * 100);
  const blackout = useWorkspace('blackout');
  const scene = useReport((report) => report?.activeScene);
  return (
    <div className={css.masters} data-midi-scope="lighting-masters">
      <Slider
        label="Grand master"
        aria-label="Lighting grand master"
        data-default-value={100}
        value={percent}
        reading={`${percent}%`}
        style={{ flex: '0 1 clamp(180px, 22vw, 320px)' }}
        onChange={({ target }) => desk.setMaster(target.valueAsNumber / 100)}
      />
      <div className={css.cues}>
        <p className={css.playing} data-playing={Boolean(scene)} title={scene}>
          {scene || 'No active scene'}
        </p>
        <NextCue />
      </div>
      <RunningEffects />
      <GoButton />
      <StageButton does="release" to="stage" size="large">
        Release playback
      </StageButton>
      <StageButton does="toggleBlackout" to="stage" size="large" tone="mute" pressed={blackout} style={{ width: 164 }}>
        {blackout ? 'Restore (0.5s fade)' : 'Blackout'}
      </StageButton>
    </div>
  );
}
