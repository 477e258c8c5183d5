/*
 * Draws the form for a scoreboard: its title, period and style, and the same section once for each
 * side. Edits take two ways out. Looks and names go to `change` as a whole new board, while points
 * go to `score` as a function, so that it can be applied to a board other than the one drawn here.
 * Saved teams come from `useSavedTeams`, and adding a logo or saving a team reports through one
 * shared status line.
 */
import { useState } from 'react';
import {
  ActionList,
  Button,
  CheckBox,
  Choice,
  ColorField,
  Column,
  FileButton,
  NumberField,
  Row,
  StatusLine,
  TextField,
} from '../../kit/index.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import {
  bumpScore,
  normalizeScoreboard,
  type ScoreboardSide,
  type ScoreboardState,
  type ScoreboardTeam,
  withScore,
} from '../model/scoreboard.ts';
import css from './layer-controls.module.css';
import { useSavedTeams } from './use-saved-teams.ts';

/**
 * What a preset writes into the period. It needs the same keys as `presets`, because the chosen
 * preset is looked up here.
 */
const periods = {
  custom: 'Round 1',
  soccer: '1st half',
  basketball: 'Q1',
  volleyball: 'Set 1',
  quiz: 'Round 1',
} as const;
const presets = {
  custom: 'Custom',
  soccer: 'Soccer',
  basketball: 'Basketball',
  volleyball: 'Volleyball',
  quiz: 'Quiz',
} as const;
const styles = { broadcast: 'Broadcast', compact: 'Compact', minimal: 'Minimal' } as const;
/**
 * The first part is the key of the team within the board, the second the heading, which also
 * begins the spoken labels of the plus and minus buttons.
 */
const sides = [
  ['home', 'Team / Group A'],
  ['away', 'Team / Group B'],
] as const;

type ScoreboardControlsProps = {
  /** As it is stored; whatever can't be read counts as the default. */
  readonly value: unknown;
  /**
   * Receives the complete board, not just the part that was edited.
   */
  readonly change: (board: ScoreboardState) => void;
  /** In Preview and on air: changes the score of whatever stands there, and nothing else. */
  readonly score: (change: (board: ScoreboardState) => ScoreboardState) => void;
  /** Stores the file and gives it to the side; fails with a sentence for the operator. Absent: files can't be stored. */
  readonly logo?: (side: ScoreboardSide, file: File) => Promise<void>;
  /** The account's e-mail. */
  readonly owner: string;
};

export function ScoreboardControls({ value, change, score, logo, owner }: ScoreboardControlsProps) {
  const board = normalizeScoreboard(value);
  // Kept in this component only and not in the board: when the form is mounted anew it shows
  // Custom again, whatever period the board has.
  const [preset, setPreset] = useState<keyof typeof presets>('custom');
  const status = useStatus();
  // Both sides draw from this one list, so a team saved from one side can be chosen for the other.
  const [teams, save] = useSavedTeams(owner);
  // Merges at two levels, so that neither the other team nor the rest of this one is lost:
  // `edit('home', { color })` keeps the name, logo and score of home, and all of away. It isn't
  // used for points, which have to go through `score`.
  const edit = (side: ScoreboardSide, part: Partial<ScoreboardTeam>): void =>
    change({ ...board, [side]: { ...board[side], ...part } });

  // The logo isn't put into the board here: `logo` both stores the file and gives it to the side.
  // The file button is drawn only when `logo` is there, so 'Logo added' isn't said without one.
  const takeLogo = (side: ScoreboardSide, file: File) =>
    status.attempt(async () => {
      await logo?.(side, file);
      return 'Logo added';
    }, 'The logo could not be added');

  return (
    <fieldset className={css.group}>
      <legend>Scoreboard</legend>
      <Column gap={12}>
        <TextField
          label="Event title"
          maxLength={80}
          value={board.title}
          onChange={({ target }) => change({ ...board, title: target.value })}
        />
        <Choice
          label="Game preset"
          of={presets}
          value={preset}
          onValue={(next) => {
            setPreset(next);
            // Replaces whatever was typed as the period: choosing Basketball over '2nd half' gives
            // 'Q1'. Names, scores and style stay, and the period can still be edited afterwards.
            change({ ...board, period: periods[next] });
          }}
        />
        <TextField
          label="Period / round"
          maxLength={40}
          value={board.period}
          onChange={({ target }) => change({ ...board, period: target.value })}
        />
        <Choice label="Style" of={styles} value={board.style} onValue={(style) => change({ ...board, style })} />
        {sides.map(([side, title]) => (
          <section key={side} className={css.team}>
            <Column gap={12}>
              <h3>{title}</h3>
              <ActionList
                label="Saved team"
                prompt="Choose team…"
                of={teams.map((team) => [team.id, team.name])}
                onValue={(id) => {
                  // The list hands back only an id; one that is no longer among the teams changes
                  // nothing. The score is left out on purpose of the copied parts: a team chosen
                  // at 3 points goes on with 3. Like other edits of a team's looks this passes
                  // through `change`, not `score`.
                  const team = teams.find((one) => one.id === id);
                  if (team) edit(side, { name: team.name, color: team.color, logo: team.logo });
                }}
              />
              <Row>
                <TextField
                  grow
                  label="Name"
                  maxLength={50}
                  value={board[side].name}
                  onChange={({ target }) => edit(side, { name: target.value })}
                />
                <ColorField
                  label="Team color"
                  value={board[side].color}
                  onChange={({ target }) => edit(side, { color: target.value })}
                />
              </Row>
              {logo && (
                <FileButton
                  accept="image/png,image/jpeg,image/webp,image/gif,image/avif"
                  onFile={(file) => void takeLogo(side, file)}
                >
                  Team logo
                </FileButton>
              )}
              <Row style={{ alignItems: 'flex-end' }}>
                <Button
                  size="large"
                  aria-label={`${title}: one point less`}
                  onClick={() => score((on) => bumpScore(on, side, -1))}
                >
                  −
                </Button>
                <NumberField
                  size="large"
                  label="Score"
                  min={0}
                  max={9999}
                  step={1}
                  value={board[side].score}
                  onValue={(next) => score((on) => withScore(on, side, next))}
                />
                <Button
                  size="large"
                  aria-label={`${title}: one point more`}
                  onClick={() => score((on) => bumpScore(on, side, 1))}
                >
                  +
                </Button>
              </Row>
              <Button onClick={() => status.attempt(() => save(board[side]), 'The team could not be saved')}>
                Save team
              </Button>
            </Column>
          </section>
        ))}
        <CheckBox
          label="Show game clock"
          checked={board.showClock}
          onChange={({ target }) => change({ ...board, showClock: target.checked })}
        />
        <StatusLine of={status} />
        <p className={css.note}>
          Scores and clock controls update this scoreboard on air. Names, logos and style are prepared in Preview, then
          Take.
        </p>
      </Column>
    </fieldset>
  );
}
