/*
 * Draws a drawer of fixed notes on where generated media goes, what animation mode does and where
 * motion backgrounds are found. The texts sit in one table, and the component turns each entry
 * into an article, in the table's order.
 */
import { Clapperboard, FolderDown, type LucideIcon, Wind } from 'lucide-react';
import { Disclosure, Icon } from '../../kit/index.ts';
import css from './studio.module.css';

/**
 * The title is also the React key of its article, so two entries must not share one.
 */
const notes: readonly (readonly [icon: LucideIcon, title: string, text: string])[] = [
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

/** What becomes of a prompt: read once, so it is a drawer. */
export function OutputNotes() {
  return (
    <Disclosure title="Output" state="User Uploads">
      {notes.map(([icon, title, text]) => (
        <article key={title} className={css.note}>
          <Icon of={icon} />
          <h3>{title}</h3>
          <p>{text}</p>
        </article>
      ))}
    </Disclosure>
  );
}
