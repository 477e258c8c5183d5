import { type KeyboardEvent, useState } from 'react';
import { type LandingTab, landingTabContent, landingTabs } from '../../model/landing.ts';
import { LandingDemoPreview } from './demo-preview.tsx';
import css from './feature-tour.module.css';
import parts from './parts.module.css';
import { Heading, numberOf, Tags } from './parts.tsx';

const PANEL = 'lp-feature-panel';
const idOf = (tab: LandingTab) => `lp-tab-${tab}`;
const steps: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 };

export function FeatureTour() {
  const [selected, select] = useState<LandingTab>('Present');
  const position = landingTabs.indexOf(selected);
  const { title, text, tags } = landingTabContent[selected];

  function step(event: KeyboardEvent): void {
    const by = steps[event.key];
    const next = by && landingTabs.at((position + by) % landingTabs.length);
    if (!next) return;
    event.preventDefault();
    select(next);
    document.getElementById(idOf(next))?.focus();
  }

  return (
    <section id="tour" className={parts.section}>
      <Heading eyebrow="A CLOSER LOOK" lines={['Your whole production.', 'One connected canvas.']}>
        Five trades in one window. What runs goes on while you look at another.
      </Heading>
      <div role="tablist" aria-label="Explore Corvellan features" className={css.tabs}>
        {landingTabs.map((tab) => (
          <button
            key={tab}
            id={idOf(tab)}
            type="button"
            role="tab"
            aria-selected={tab === selected}
            aria-controls={PANEL}
            tabIndex={tab === selected ? 0 : -1}
            onClick={() => select(tab)}
            onKeyDown={step}
          >
            {tab}
          </button>
        ))}
      </div>
      <div id={PANEL} role="tabpanel" aria-labelledby={idOf(selected)} className={css.panel}>
        <LandingDemoPreview mode={selected} />
        <div className={css.words}>
          <p className={parts.eyebrow}>{numberOf(position)} / 05</p>
          <h3>{title}</h3>
          <p className={parts.lead}>{text}</p>
          <Tags of={tags} mark="✓" />
        </div>
      </div>
    </section>
  );
}
