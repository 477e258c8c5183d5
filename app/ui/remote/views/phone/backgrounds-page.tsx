import { ChevronLeft, ChevronRight } from 'lucide-react';
import { backgroundKinds } from '../../../../shared/remote-command.ts';
import { BACKGROUNDS_A_PAGE } from '../../../../shared/remote-state.ts';
import { Choice } from '../../../kit/choice.tsx';
import { Icon } from '../../../kit/icon.tsx';
import { List } from '../../../kit/list-row.tsx';
import { EmptyState } from '../../../kit/signs.tsx';
import { Entry } from './entry.tsx';
import { Hint, Keys, Sheet, Strip } from './parts.tsx';
import { Press, PressRow } from './press.tsx';
import { type AreaProps, useSend } from './use-paired.ts';

export function BackgroundsPage({ view }: AreaProps) {
  const { backgrounds = [], backgroundSelected: id, backgroundPage: page = 0, backgroundTotal: total = 0 } = view;
  const [isUnderWay, send] = useSend();
  const count = Math.max(1, Math.ceil(total / BACKGROUNDS_A_PAGE));
  const turnTo = (value: number) =>
    value >= 0 && value < count ? ({ type: 'background.page', value } as const) : undefined;
  return (
    <Sheet
      head={
        <Keys>
          <Entry
            search
            label="Search"
            value={view.backgroundQuery}
            command={(value) => ({ type: 'background.search', value })}
          />
          <Choice
            aria-label="Kind of background"
            data-under-way={isUnderWay}
            of={backgroundKinds}
            value={view.backgroundKind ?? 'All'}
            onValue={(value) => send({ type: 'background.filter', value })}
          />
        </Keys>
      }
      foot={
        <>
          <Strip>
            <Hint>
              {total} found, page {page + 1} of {count}
            </Hint>
            <Press icon aria-label="Previous page" command={turnTo(page - 1)}>
              <Icon of={ChevronLeft} />
            </Press>
            <Press icon aria-label="Next page" command={turnTo(page + 1)}>
              <Icon of={ChevronRight} />
            </Press>
          </Strip>
          <Press size="large" tone="air" command={id ? { type: 'background.apply', id, expected: id } : undefined}>
            Put on Program
          </Press>
        </>
      }
    >
      {backgrounds.length === 0 ? (
        <EmptyState title="Nothing found">Try other words, or another kind.</EmptyState>
      ) : (
        <List key={page} aria-label="Backgrounds">
          {backgrounds.map((one) => (
            <PressRow
              key={one.id}
              title={one.name}
              detail={[one.kind, one.detail].filter(Boolean).join(' · ')}
              selected={one.id === id}
              color={one.id === id ? 'var(--accent)' : undefined}
              command={{ type: 'background.select', id: one.id }}
            />
          ))}
        </List>
      )}
    </Sheet>
  );
}
