import { type LandingTab, landingTabs } from '../../model/landing.ts';
import { MixDemo, PictureDemo, RemoteDemo } from './demo-bodies.tsx';
import css from './demo-preview.module.css';
import { LandingIcon } from './landing-icon.tsx';

const faces: Readonly<Record<LandingTab, { readonly icon: string; readonly label: string }>> = {
  Present: { icon: 'layers', label: 'PROGRAM PREVIEW' },
  Stream: { icon: 'play', label: 'PROGRAM PREVIEW' },
  Mix: { icon: 'sound', label: 'AUDIO CONSOLE' },
  Light: { icon: 'light', label: 'LIGHTING CONSOLE' },
  Remote: { icon: 'phone', label: 'CORVELLAN REMOTE' },
};

function Body({ mode }: { readonly mode: LandingTab }) {
  if (mode === 'Mix') return <MixDemo />;
  return mode === 'Remote' ? <RemoteDemo /> : <PictureDemo mode={mode} />;
}

/** A drawing of a window. Nothing in it can be pressed. */
export function LandingDemoPreview({ mode }: { readonly mode: LandingTab }) {
  return (
    <div className={css.frame} role="img" aria-label={`Illustrative preview: ${mode}`}>
      <div className={css.window}>
        <div className={css.bar}>
          <span>
            <i /> <i /> <i /> CORVELLAN
          </span>
          ILLUSTRATIVE PREVIEW
        </div>
        <div className={css.side}>
          <strong>C</strong>
          {landingTabs.map((tab) => (
            <span key={tab} data-chosen={tab === mode || undefined}>
              <LandingIcon name={faces[tab].icon} />
            </span>
          ))}
        </div>
        <div className={css.work}>
          <div className={css.label}>
            {faces[mode].label} <span>● READY</span>
          </div>
          <Body mode={mode} />
        </div>
        <div className={css.bar}>
          <span>
            <i className={css.well} /> One connected workspace
          </span>
          PREVIEW → TAKE → OUTPUT
        </div>
      </div>
    </div>
  );
}
