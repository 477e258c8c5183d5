import { desktopDownloads } from '../../../../shared/desktop-downloads.ts';
import { names } from '../../../kit/names.ts';
import css from './closing.module.css';
import type { LandingPageProps } from './landing-page.tsx';
import parts from './parts.module.css';
import { Heading, numberOf } from './parts.tsx';

const steps = Object.entries({
  'Build your workspace': 'Choose your screens, microphones and lights once; they are remembered.',
  'Prepare the moments': 'Put songs, readings and media in order, and look at each in Preview.',
  'Bring it all together': 'Press TAKE, and keep your eyes on the room.',
});

export function Workflow() {
  return (
    <section id="workflow" className={parts.section}>
      <Heading eyebrow="FROM SETUP TO SERVICE" lines={['Prepare once.', 'Be present when it matters.']} />
      <ol className={css.steps}>
        {steps.map(([title, sentence], index) => (
          <li key={title}>
            <span className={parts.eyebrow}>{numberOf(index)}</span>
            <h3>{title}</h3>
            <p>{sentence}</p>
          </li>
        ))}
      </ol>
    </section>
  );
}

const questions = Object.entries({
  'What can I do with the desktop app?':
    'Run the whole service. It starts the local encoder, the lighting companion and the other support programs, and has the motion backgrounds on this computer.',
  'Can I use Corvellan from a browser?':
    'Yes: prepare and present from a browser. Native streaming, multichannel audio and lighting need the support programs of the desktop app.',
  'Can I keep different services in separate projects?':
    'Yes. Save each as a project file, begin new ones from a template, and keep snapshots of the moments within.',
});

export function Questions() {
  return (
    <section className={names(parts.section, css.questions)}>
      <Heading lines={['A few things', 'before you begin.']} />
      <div>
        {questions.map(([question, answer]) => (
          <details key={question}>
            <summary>{question}</summary>
            <p>{answer}</p>
          </details>
        ))}
      </div>
    </section>
  );
}

export function Closing({ onAuth }: LandingPageProps) {
  return (
    <section id="download" className={names(parts.section, css.closing)}>
      <Heading eyebrow="YOUR NEXT SERVICE STARTS HERE" lines={['Bring your vision.', 'Bring it all together.']}>
        An account is all that you need to put the first song on a screen.
      </Heading>
      <div className={css.actions}>
        <a href={desktopDownloads.windows.url} download className={parts.action}>
          Download for Windows ↓
        </a>
        <button type="button" className={parts.action} data-main onClick={() => onAuth('create')}>
          Create an account ↗
        </button>
      </div>
      <a href={desktopDownloads.mac.url} download>
        Mac Intel download · unsigned preview ↗
      </a>
      <p>
        Already have an account?{' '}
        <button type="button" className={css.link} onClick={() => onAuth('signin')}>
          Sign in
        </button>
      </p>
    </section>
  );
}
