import { useEffect, useRef } from 'react';
import { Closing, Questions, Workflow } from './closing.tsx';
import { Downloads, ManualBanner } from './downloads.tsx';
import { FeatureTour } from './feature-tour.tsx';
import { Capabilities, Hero } from './hero.tsx';
import css from './landing-page.module.css';
import parts from './parts.module.css';
import { RemoteSection, Tools } from './tools.tsx';

export type LandingPageProps = { readonly onAuth: (mode: 'signin' | 'create') => void };

/** What a visitor with a plain browser sees first. */
export default function LandingPage({ onAuth }: LandingPageProps) {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The window itself never scrolls: keys move this page only while the focus is in it.
    page.current?.focus();
    // The browser looked for the anchor before the page was here.
    document.getElementById(window.location.hash.slice(1))?.scrollIntoView();
  }, []);

  return (
    <div ref={page} className={css.page} tabIndex={-1} data-for-visitors>
      <header id="top" className={css.header}>
        <a href="#top" className={css.brand}>
          <span className={css.mark} aria-hidden="true">
            C<sup>✦</sup>
          </span>
          <span>
            CORVELLAN <small>HALVANE</small>
          </span>
        </a>
        <nav aria-label="Website">
          <a href="#downloads">Download</a>
          <a href="/manual">User manual</a>
          <a href="#tour">Explore</a>
          <a href="#workflow">How it works</a>
        </nav>
        <button type="button" className={parts.action} onClick={() => onAuth('signin')}>
          Sign in ↗
        </button>
      </header>
      <main>
        <Downloads />
        <ManualBanner />
        <Hero />
        <Capabilities />
        <FeatureTour />
        <Tools />
        <RemoteSection />
        <Workflow />
        <Questions />
        <Closing onAuth={onAuth} />
      </main>
      <footer className={css.footer}>
        <span className={css.brand}>
          <span>
            CORVELLAN HALVANE <small>BY ORVALEND</small>
          </span>
        </span>
        <nav aria-label="About">
          <a href="/manual">User manual &amp; AI guide</a>
          <a href="/privacy">Privacy</a>
          <a href="/data-deletion">Data deletion</a>
          <a href="/legal">Legal &amp; notices</a>
          <a href="#top">Back to top ↑</a>
        </nav>
      </footer>
    </div>
  );
}
