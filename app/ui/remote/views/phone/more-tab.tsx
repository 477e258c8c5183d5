/*
 * Offers the less used areas as a menu of buttons and shows the chosen one below a way back. One
 * table holds name, icon and component, so a new entry there appears in the menu and opens without
 * other changes. Each page is given the same `view` as this tab.
 */
import { ChevronLeft, CircleHelp, Image, ImageUp, Sparkles, Timer, Trophy } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../kit/button.tsx';
import { Icon } from '../../../kit/icon.tsx';
import { BackgroundsPage } from './backgrounds-page.tsx';
import { EffectsPage, QuizzesPage, TimersPage } from './layer-pages.tsx';
import css from './more-tab.module.css';
import { ScoreboardsPage } from './scoreboards-page.tsx';
import { UploadsPage } from './uploads-page.tsx';
import type { AreaProps } from './use-paired.ts';

const pages = [
  { name: 'Backgrounds', icon: Image, View: BackgroundsPage },
  { name: 'Timers', icon: Timer, View: TimersPage },
  { name: 'Scoreboards', icon: Trophy, View: ScoreboardsPage },
  { name: 'Q&A', icon: CircleHelp, View: QuizzesPage },
  { name: 'Effects', icon: Sparkles, View: EffectsPage },
  { name: 'Uploads', icon: ImageUp, View: UploadsPage },
];

export function MoreTab({ view }: AreaProps) {
  // `undefined` stands for the menu. The choice lives only as long as this component: a tap on a
  // tab below mounts it anew, which also leads back to the menu.
  const [page, open] = useState<(typeof pages)[number]>();
  if (page) {
    return (
      <>
        <div className={css.way}>
          <Button tone="quiet" aria-label={`Back from ${page.name}`} onClick={() => open(undefined)}>
            <Icon of={ChevronLeft} />
            <span className={css.title}>{page.name}</span>
          </Button>
        </div>
        <page.View view={view} />
      </>
    );
  }
  return (
    <div className={css.pages}>
      {pages.map((one) => (
        <Button key={one.name} onClick={() => open(one)}>
          <one.icon size={26} strokeWidth={1.5} aria-hidden />
          {one.name}
        </Button>
      ))}
    </div>
  );
}
