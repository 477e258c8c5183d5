import type { ReactNode } from 'react';
import { names } from '../../../kit/names.ts';
import { LandingDemoPreview } from './demo-preview.tsx';
import { LandingIcon } from './landing-icon.tsx';
import parts from './parts.module.css';
import { Heading, Tags, Waveform } from './parts.tsx';
import css from './tools.module.css';

type ToolProps = {
  /** A tag or an icon. */
  readonly sign: ReactNode;
  readonly lines: readonly [string, string];
  readonly text: string;
  readonly wide?: boolean;
  readonly children: ReactNode;
};

function Tool({ sign, lines: [first, second], text, wide, children }: ToolProps) {
  return (
    <article className={names(parts.card, css.tool, wide && css.wide)}>
      <div className={css.words}>
        <p className={parts.eyebrow}>{sign}</p>
        <h3>
          {first} <br />
          {second}
        </h3>
        <p className={css.text}>{text}</p>
      </div>
      {children}
    </article>
  );
}

export function Tools() {
  return (
    <section className={parts.section}>
      <Heading eyebrow="DETAILS THAT MAKE A DIFFERENCE" lines={['Big possibilities.', 'Thoughtful everyday tools.']} />
      <div className={css.tools}>
        <Tool
          wide
          sign="PRESENTATION & LIVE"
          lines={['Keep the message', 'in the moment.']}
          text="Background, words and graphics are layers of their own. Change the camera behind a verse, and the verse stays."
        >
          <ul className={css.bands}>
            <li>CAMERA / BACKGROUND</li>
            <li>SONG &amp; SCRIPTURE</li>
            <li>GRAPHICS &amp; MASTER EFFECTS</li>
          </ul>
        </Tool>
        <Tool
          sign={<LandingIcon name="sound" />}
          lines={['Record the music.', 'Build the song.']}
          text="Record each microphone on its own track. Arrange takes, drums and instruments, and play them through the same mixer."
        >
          <Waveform bars={38} heightOf={(bar) => 8 + ((23 * bar) % 50)} />
        </Tool>
        <Tool
          sign={<LandingIcon name="layers" />}
          lines={['Save the setup.', 'Recall the moment.']}
          text="A snapshot keeps pictures, mix and lights together. Next week, begin where you left off."
        >
          <Tags of={['Sunday worship', 'Youth night', 'Conference']} />
        </Tool>
        <Tool
          wide
          sign="GAMES, GATHERINGS & YOUTH EVENTS"
          lines={['A little friendly competition.', 'A lot more joining in.']}
          text="Keep the score and the clock on screen. Ask a question, count down, and reveal the answer."
        >
          <figure className={css.games}>
            <img
              src="/landing/scoreboard.png"
              width={1280}
              height={240}
              loading="lazy"
              alt="A scoreboard with two teams"
            />
            <img
              src="/landing/quiz.png"
              width={1200}
              height={680}
              loading="lazy"
              alt="A quiz question with its countdown"
            />
            <figcaption className={parts.fine}>Examples created with Corvellan’s built-in layers.</figcaption>
          </figure>
        </Tool>
      </div>
    </section>
  );
}

export function RemoteSection() {
  return (
    <section className={names(parts.section, css.remote)}>
      <div className={css.words}>
        <Heading eyebrow="A PLACE FOR EVERY OPERATOR" lines={['Let your team', 'move with the moment.']}>
          Not everybody sits at the desk. Give a helper the controls that they need, on the phone in their pocket.
        </Heading>
        <ul className={css.points}>
          <li>Control cues, lighting and the mixer</li>
          <li>Run scoreboards and question countdowns</li>
          <li>Send photos and short clips from a phone</li>
        </ul>
        <p className={parts.fine}>
          The remote runs in a mobile browser, and can be added to the home screen. It needs the host computer running,
          on the same network.
        </p>
      </div>
      <LandingDemoPreview mode="Remote" />
    </section>
  );
}
