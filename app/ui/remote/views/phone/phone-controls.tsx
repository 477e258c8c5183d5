/*
 * Frames the controls of a paired phone: the connection's standing and urgent keys above, the
 * chosen area in the middle, the tabs below. The scopes decide which tabs exist, and a tab's scope
 * picks the part of the state that its component receives. Refusals come through a signal shared
 * with the link, so a message set elsewhere appears here and is cleared from here. Only the chosen
 * tab and a count of taps are kept locally.
 */
import {
  BookOpen,
  Ellipsis,
  Layers,
  Lightbulb,
  ListOrdered,
  type LucideIcon,
  MonitorPlay,
  SlidersHorizontal,
  Users,
  X,
} from 'lucide-react';
import { type ComponentType, useState } from 'react';
import type { RemoteScope } from '../../../../shared/remote-command.ts';
import { Button } from '../../../kit/button.tsx';
import { Icon } from '../../../kit/icon.tsx';
import { EmptyState, Notice } from '../../../kit/signs.tsx';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { Sight, Standing } from '../../engine/phone/phone-link.ts';
import { GuestsTab } from './guests-tab.tsx';
import { LibraryTab } from './library-tab.tsx';
import { LightsTab } from './lights-tab.tsx';
import { LiveTab } from './live-tab.tsx';
import { MoreTab } from './more-tab.tsx';
import css from './phone-controls.module.css';
import { Press } from './press.tsx';
import { RundownTab } from './rundown-tab.tsx';
import { SoundTab } from './sound-tab.tsx';
import { type AreaProps, usePaired } from './use-paired.ts';

export const UNREACHABLE =
  'The computer doesn’t answer. Check that this phone is in the same network, and that Remote is enabled there.';

/**
 * Being a full `Record`, it won't compile if a new `Standing` has no word. `trouble` is set only
 * for standings that call for a notice; the others just change the word in the header.
 */
const standings: Readonly<Record<Standing, { readonly word: string; readonly trouble?: string }>> = {
  connecting: { word: 'Connecting…' },
  waiting: { word: 'Waiting for approval' },
  connected: { word: 'Connected' },
  away: {
    word: 'Computer away',
    trouble: 'Nobody is signed in on the computer, or it is busy. Controls pause until it is back.',
  },
  unreachable: { word: 'No connection', trouble: UNREACHABLE },
  ended: { word: 'Disconnected' },
};

/**
 * `scope` does two jobs: it decides whether the tab is shown, and it is the key under which the
 * tab's `view` is found in the state.
 */
type Tab = {
  readonly name: string;
  readonly scope: RemoteScope;
  readonly icon: LucideIcon;
  readonly View: ComponentType<AreaProps>;
};

/**
 * Several tabs share the scope `queues`, so a tab is told apart by its `View`. That also keeps the
 * second tab chosen when its name changes from Cues to Layers.
 */
const allTabs = (isInLayers: boolean): readonly Tab[] => [
  { name: 'Live', scope: 'queues', icon: MonitorPlay, View: LiveTab },
  { name: isInLayers ? 'Layers' : 'Cues', scope: 'queues', icon: isInLayers ? Layers : ListOrdered, View: RundownTab },
  { name: 'Library', scope: 'queues', icon: BookOpen, View: LibraryTab },
  { name: 'More', scope: 'queues', icon: Ellipsis, View: MoreTab },
  { name: 'Sound', scope: 'audio', icon: SlidersHorizontal, View: SoundTab },
  { name: 'Lights', scope: 'lighting', icon: Lightbulb, View: LightsTab },
  { name: 'Guests', scope: 'streaming', icon: Users, View: GuestsTab },
];

/** The controls of a phone that is approved. */
export function PhoneControls({ sight: { standing, scopes, state } }: { readonly sight: Sight }) {
  // `refusal` is the signal itself, needed for clearing it; `refused` below is its current text,
  // and reading it through the hook redraws this component when it changes.
  const { refusal } = usePaired().link;
  const refused = useSignal(refusal);
  // A tap on the tab in front shows it from its beginning.
  const [chosen, choose] = useState<{ readonly View?: Tab['View']; readonly taps: number }>({ taps: 0 });
  const tabs = allTabs(state.queues?.mode === 'layer').filter(({ scope }) => scopes.includes(scope));
  // The first tab stands in until one is chosen, and again if the chosen one drops out because its
  // scope was withdrawn.
  const tab = tabs.find(({ View }) => View === chosen.View) ?? tabs[0];
  // With none of the known scopes there is no tab to fall back on, and nothing is drawn.
  if (!tab) return null;
  const view = state[tab.scope];
  // Only an explicit `false` closes an area; a `view` that doesn't mention `enabled` is open.
  const isOpen = view !== undefined && view.enabled !== false;
  const { word, trouble } = standings[standing];

  // The content has three cases: an open area is drawn, a disabled one asks to be enabled, and a
  // missing one is called unavailable only while connected. Before that its state may simply not
  // have arrived, so the space stays empty.
  return (
    <div className={css.desk} data-standing={standing}>
      <header className={css.header}>
        <p role="status" className={css.standing}>
          {word}
        </p>
        {tab.scope === 'queues' && isOpen && <Overrides view={view} />}
        {tab.scope === 'lighting' && isOpen && (
          <Press tone="mute" pressed={view.blackout} command={{ type: 'light.blackout', value: !view.blackout }}>
            Blackout
          </Press>
        )}
      </header>
      <main className={css.main}>
        <div className={css.notices}>
          {trouble && <Notice tone="warn">{trouble}</Notice>}
          {refused && (
            <Notice
              tone="error"
              action={
                <Button icon tone="quiet" aria-label="Dismiss" onClick={() => refusal.set('')}>
                  <Icon of={X} />
                </Button>
              }
            >
              {refused}
            </Notice>
          )}
        </div>
        <div className={css.content}>
          {isOpen && <tab.View key={chosen.taps} view={view} />}
          {view?.enabled === false && <EmptyState title={view.name}>Enable this area on the computer first</EmptyState>}
          {!view && standing === 'connected' && (
            <EmptyState title={tab.name}>This area is unavailable on the computer</EmptyState>
          )}
        </div>
      </main>
      <div role="tablist" aria-label="Areas" className={css.tabs}>
        {tabs.map(({ name, icon: Drawing, View }) => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={View === tab.View}
            onClick={() => {
              // The count is the key of the content, so going from 0 to 1 mounts it anew even if
              // `View` is the same. The component sits inside an object because React would call a
              // bare function given to a state setter.
              choose({ View, taps: chosen.taps + 1 });
              // A refusal belongs to what was just tried, so it goes away with the change of tab.
              refusal.set('');
            }}
          >
            <Drawing size={20} strokeWidth={1.75} aria-hidden />
            {name}
          </button>
        ))}
      </div>
    </div>
  );
}

/**
 * In the corner that is furthest from the thumb. They name no cue: whoever darkens the screen in a hurry must not be
 * refused because Preview has just changed.
 */
function Overrides({ view: { blackout, graphicsCleared } }: AreaProps) {
  // Each key sends the opposite of what is shown, as a definite value and not as a toggle. A
  // missing flag counts as off, so the first press sends `true`.
  return (
    <>
      <Press tone="mute" pressed={graphicsCleared} command={{ type: 'queue.clear', value: !graphicsCleared }}>
        Clear
      </Press>
      <Press tone="mute" pressed={blackout} command={{ type: 'queue.blackout', value: !blackout }}>
        Black
      </Press>
    </>
  );
}
