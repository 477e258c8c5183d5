/*
 * Lets the phone add scoreboards and run each one: score, clock, team names, title and period.
 * Every board is a RemoteItem from the computer's view, and each control sends a command that
 * carries the board's id. Shown scores and names are read from that item and not counted up here,
 * so they change when the computer sends a new view.
 */
import { longestBoardText } from '../../../../shared/remote-command.ts';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { Disclosure } from '../../../kit/disclosure.tsx';
import { Column } from '../../../kit/layout.tsx';
import { Badge, EmptyState } from '../../../kit/signs.tsx';
import { Entry } from './entry.tsx';
import { ClockKeys, LayersHint } from './layer-pages.tsx';
import { Card, Keys, Sheet } from './parts.tsx';
import { Press } from './press.tsx';
import css from './scoreboards-page.module.css';
import type { AreaProps } from './use-paired.ts';

export function ScoreboardsPage({ view }: AreaProps) {
  // The list may be absent from the view; it then counts as empty and the page invites the user to
  // add a board.
  const { scoreboards = [] } = view;
  return (
    <Sheet
      foot={
        <>
          <LayersHint view={view} />
          <Press command={{ type: 'scoreboard.add' }}>Add scoreboard</Press>
        </>
      }
    >
      {scoreboards.length === 0 && <EmptyState title="No scoreboard yet">Add one below.</EmptyState>}
      {scoreboards.map((board) => (
        <Scoreboard key={board.id} board={board} />
      ))}
    </Sheet>
  );
}

function Scoreboard({ board }: { readonly board: RemoteItem }) {
  // The item's general fields have a special sense here: name is the board's title and detail is
  // its period. The duration is in seconds, though the field below shows minutes.
  const { id, name, detail, homeName, awayName, duration = 0 } = board;
  // One key does two jobs: it looks up the length limit in longestBoardText and goes out as
  // expected, to tell which of the board's texts the value replaces.
  const entry = (expected: keyof typeof longestBoardText, label: string, text: string | undefined) => (
    <Entry
      label={label}
      value={text}
      maxLength={longestBoardText[expected]}
      command={(value) => ({ type: 'scoreboard.configure', id, value, expected })}
    />
  );
  // The clock field converts both ways. 750 seconds shows as 12.5, and Number drops the zeros that
  // toFixed adds, so 600 shows as 10. Typing 12,5 or 12.5 gives 750 again. Two decimals are enough
  // for whole seconds: 100 shows as 1.67, which makes 100.2 and rounds back to 100.
  return (
    <Card title={name} sign={detail && <Badge>{detail}</Badge>}>
      <Keys>
        <Team board={board} side="home" />
        <Team board={board} side="away" />
      </Keys>
      <ClockKeys command={(value) => ({ type: 'scoreboard.clock', id, value })} />
      <Disclosure title="Names and clock">
        <Column>
          {entry('title', 'Title', name)}
          <Keys>
            {entry('home', 'Home', homeName)}
            {entry('away', 'Away', awayName)}
          </Keys>
          <Keys>
            {entry('period', 'Period', detail)}
            <Entry
              label="Clock (minutes)"
              inputMode="decimal"
              value={String(Number((duration / 60).toFixed(2)))}
              command={(text) => ({
                type: 'scoreboard.duration',
                id,
                value: Math.round(Number(text.replace(',', '.')) * 60),
              })}
            />
          </Keys>
        </Column>
      </Disclosure>
    </Card>
  );
}

function Team({ board, side }: { readonly board: RemoteItem; readonly side: 'home' | 'away' }) {
  const name = board[`${side}Name`];
  // Sends a difference and not a new total, with expected naming the side. That is why it repeats:
  // two quick taps on +2 must add four points, even before the first is answered.
  const points = (value: number) => (
    <Press
      repeats
      aria-label={`${name} ${value > 0 ? 'plus' : 'minus'} ${Math.abs(value)}`}
      command={{ type: 'scoreboard.score', id: board.id, value, expected: side }}
    >
      {value > 0 ? `+${value}` : `−${-value}`}
    </Press>
  );
  return (
    <div className={css.team}>
      <span>{name}</span>
      <strong>{board[`${side}Score`]}</strong>
      {points(-1)}
      {points(1)}
      {points(2)}
      {points(3)}
    </div>
  );
}
