import css from './demo-bodies.module.css';
import { LandingIcon } from './landing-icon.tsx';
import { StagePicture, Waveform } from './parts.tsx';

function Choices({ of }: { readonly of: readonly string[] }) {
  return (
    <div className={css.choices}>
      {of.map((choice) => (
        <span key={choice}>{choice}</span>
      ))}
    </div>
  );
}

const pictures = {
  Present: {
    choices: ['Scriptures', 'Lyrics', 'Layers & timers'],
    overlay: (
      <p className={css.overlay}>
        PSALM 150:6
        <strong>
          Let everything that has breath <br />
          praise the Lord.
        </strong>
      </p>
    ),
  },
  Stream: {
    choices: ['Video feed', 'Guest room', 'Scripture overlay'],
    overlay: (
      <>
        <span className={css.corner}>CAMERA + GUESTS + GRAPHICS</span>
        <p className={css.overlay}>
          <strong>Welcome to our service</strong>
          We are glad that you are here.
        </p>
        <span className={css.guest}>
          <LandingIcon name="phone" /> GUEST
        </span>
      </>
    ),
  },
  Light: {
    choices: ['Scenes', 'Looping chases', 'Stage layout'],
    overlay: (
      <p className={css.overlay}>
        SCENE 02
        <strong>Worship · Warm wash</strong>
        <span className={css.lamps}>
          <i /> <i /> <i /> <i /> <i />
        </span>
      </p>
    ),
  },
};

export function PictureDemo({ mode }: { readonly mode: keyof typeof pictures }) {
  const { overlay, choices } = pictures[mode];
  return (
    <div className={css.stack}>
      <div className={css.picture}>
        <StagePicture />
        {overlay}
      </div>
      <Choices of={choices} />
    </div>
  );
}

const strips = ['Vocal', 'Keys', 'Drums', 'Guest', 'Master'];

export function MixDemo() {
  return (
    <div className={css.stack}>
      <div className={css.song}>
        <Waveform bars={60} heightOf={(bar) => 12 + ((37 * bar) % 57)} moving />
        Song arrangement
      </div>
      <div className={css.strips}>
        {strips.map((strip, index) => (
          <div key={strip}>
            <strong>{strip}</strong>
            FX
            <div className={css.travel}>
              <i className={css.meter} style={{ animationDelay: `${-0.4 * index}s` }} />
              <i className={css.fader}>
                <i style={{ top: `${20 + 7 * index}%` }} />
              </i>
            </div>
            {strip === 'Master' ? 'MASTER' : `INPUT ${index + 1}`}
          </div>
        ))}
      </div>
    </div>
  );
}

export function RemoteDemo() {
  return (
    <div className={css.remote}>
      <div className={css.stack}>
        <div className={css.picture}>
          <StagePicture />
          <span className={css.corner}>YOUR COMPUTER</span>
        </div>
        <Choices of={['01 Welcome', '02 Worship', '03 Message']} />
      </div>
      <div className={css.phone}>
        CORVELLAN REMOTE
        <strong>Control the moment.</strong>
        <p>
          Worship <small>SELECTED</small>
        </p>
        <p className={css.take}>TAKE TO PROGRAM ↗</p>
        <p>Lights · Warm stage</p>
        <p>Upload from phone ↑</p>
      </div>
    </div>
  );
}
