import { Clapperboard, FolderDown, type LucideIcon, Wind } from 'lucide-react';
import { UserUploadsPanel } from '../../compositor/views/uploads/user-uploads-panel.tsx';
import { Icon, Panel } from '../../kit/index.ts';
import { Generator } from './generator.tsx';
import { Jobs } from './jobs.tsx';
import { SavedResults } from './saved-results.tsx';
import css from './studio.module.css';

const cards: readonly (readonly [icon: LucideIcon, title: string, text: string])[] = [
  [
    FolderDown,
    'Generated media lands in User Uploads',
    'Images, animated stills, motion backgrounds, and completed videos are saved, then added as compositor layers automatically.',
  ],
  [
    Wind,
    'Animation mode',
    'Creates an AI visual and adds broadcast motion keyframes so it can move immediately on the timeline.',
  ],
  [
    Clapperboard,
    'Motion backgrounds available now',
    'Browse Shared Gallery in Live for ready-made AI motion backgrounds, or import your own videos. New video creation is unavailable while we connect a supported provider.',
  ],
];

export default function StudioWorkspace() {
  return (
    <section aria-label="AI media generation workspace" className={css.studio}>
      <Generator />
      <Panel title="Output">
        {cards.map(([icon, title, text]) => (
          <article key={title} className={css.card}>
            <Icon of={icon} />
            <h3>{title}</h3>
            <p>{text}</p>
          </article>
        ))}
        <Jobs />
      </Panel>
      <aside className={css.library}>
        <SavedResults />
        <UserUploadsPanel />
      </aside>
    </section>
  );
}
