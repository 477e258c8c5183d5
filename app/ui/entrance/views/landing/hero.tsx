import { names } from '../../../kit/names.ts';
import css from './hero.module.css';
import { LandingIcon } from './landing-icon.tsx';
import parts from './parts.module.css';
import { numberOf, StagePicture, Tags } from './parts.tsx';

export function Hero() {
  return (
    <section className={names(parts.section, css.hero)}>
      <div className={css.words}>
        <p className={parts.eyebrow}>THE WHOLE SERVICE, IN SYNC</p>
        <h1>
          One place. <br />
          Every part of <br />
          your <em>live service.</em>
        </h1>
        <p className={parts.lead}>
          Lyrics, scripture, cameras, the stream, the sound and the lights: one operator runs them all from one
          computer.
        </p>
        <a href="#tour" className={parts.action} data-main>
          Explore what’s possible <span aria-hidden="true">↘</span>
        </a>
        <p className={parts.fine}>For churches and events. Lyrics and scripture need no internet.</p>
      </div>
      <figure className={css.figure}>
        <div className={css.ring} />
        <LandingHeroVisual />
        <p className={names(css.floating, css.above)}>
          <LandingIcon name="sound" />
          <span>
            Sound, picture &amp; stage. <small>Working together.</small>
          </span>
        </p>
        <p className={names(css.floating, css.below)}>
          <i /> Preview first. Take when ready.
        </p>
        <figcaption>ILLUSTRATIVE PRODUCTION CONCEPT</figcaption>
      </figure>
    </section>
  );
}

function LandingHeroVisual() {
  return (
    <div className={css.visual}>
      <StagePicture />
      <div className={css.caption}>
        <p className={parts.eyebrow}>THE WHOLE PRODUCTION</p>
        <strong>Picture. Sound. People.</strong>
        <Tags of={['Scripture & lyrics', 'Camera & guests', 'Audio & recording', 'Lighting & Remote']} />
      </div>
    </div>
  );
}

const capabilities = [
  'Present the message',
  'Mix the sound',
  'Light the stage',
  'Reach your audience',
  'Control from your phone',
];

export function Capabilities() {
  return (
    <ol className={css.capabilities}>
      {capabilities.map((capability, index) => (
        <li key={capability}>
          <span className={parts.eyebrow}>{numberOf(index)}</span> {capability}
        </li>
      ))}
    </ol>
  );
}
