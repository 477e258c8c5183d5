import { Refusal } from '../../../shared/refusal.ts';
import type { RemoteCommand, RemoteCommandType } from '../../../shared/remote-command.ts';
import { layerOfKind } from '../../program/model/new-layer.ts';
import { applyQuizAction, normalizeQuiz, type QuizState, selectQuizItem } from '../../program/model/quiz.ts';
import { bumpScore } from '../../program/model/scoreboard.ts';
import {
  applyScoreboardClockActionEverywhere,
  setScoreboardCountdown,
  updateQuizEverywhere,
  updateScoreboardEverywhere,
} from '../../program/operations/live-actions.ts';
import { type CommandTable, stillThere } from '../../shell/model/remote-area.ts';
import type { Moment, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { quizzesOf, scoreboardsOf } from '../model/live-view.ts';
import { remoteLayerDuration, withLayerAdded, withLayerAddedAndSelected } from './add-layer.ts';

/** Quizzes and scoreboards of the layer preview. Questions, scores and clocks go on air at once; words wait for TAKE. */
export function gameCommands(
  state: State,
  moment: Moment,
): CommandTable<Extract<RemoteCommandType, `${'quiz' | 'scoreboard'}.${string}`>, Outcome> {
  const board = (id: string) => stillThere(scoreboardsOf(state.program), id, 'Scoreboard is no longer available');

  function seenQuiz({ id, expected }: RemoteCommand<'quiz.control' | 'quiz.select'>): QuizState {
    const quiz = normalizeQuiz(stillThere(quizzesOf(state.program), id, 'Q&A is no longer available').quiz);
    if (expected !== String(quiz.index)) throw new Refusal('Question changed; refresh before controlling it');
    return quiz;
  }

  return {
    'quiz.add': () => ({ state: withLayerAdded(state, layerOfKind('quiz', moment.newId('quiz'))) }),
    'quiz.control'(command) {
      seenQuiz(command);
      const act = (quiz: QuizState) => applyQuizAction(quiz, command.value, moment.now);
      return updateQuizEverywhere(state, moment, command.id, act, true);
    },
    'quiz.select'(command) {
      if (command.value >= seenQuiz(command).items.length) throw new Refusal('Question is no longer available');
      return updateQuizEverywhere(state, moment, command.id, (quiz) => selectQuizItem(quiz, command.value), true);
    },
    'scoreboard.add'() {
      const layer = layerOfKind('scoreboard', moment.newId('scoreboard'));
      return { state: withLayerAddedAndSelected(state, { ...layer, start: 0, duration: remoteLayerDuration(state) }) };
    },
    'scoreboard.duration': ({ id, value }) =>
      setScoreboardCountdown(state, moment, { in: 'layer-mode' }, board(id).id, value),
    'scoreboard.configure': ({ id, value, expected: field }) =>
      updateScoreboardEverywhere(state, moment, board(id).id, (old) => ({
        ...old,
        [field]: field === 'home' || field === 'away' ? { ...old[field], name: value } : value,
      })),
    'scoreboard.score': ({ id, value, expected: side }) =>
      updateScoreboardEverywhere(state, moment, board(id).id, (old) => bumpScore(old, side, value), true),
    'scoreboard.clock': ({ id, value }) => applyScoreboardClockActionEverywhere(state, moment, board(id), value),
  };
}
