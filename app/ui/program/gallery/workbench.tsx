import { useState } from 'react';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { ServicesContext } from '../../shell/views/use-services.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { applyQuizAction, selectQuizItem } from '../model/quiz.ts';
import { normalizeScoreboard } from '../model/scoreboard.ts';
import { CompositeCanvas } from '../stage/composite-canvas.tsx';
import { QuizControls } from '../views/quiz-controls.tsx';
import { ScoreboardControls } from '../views/scoreboard-controls.tsx';
import { TimerControls } from '../views/timer-controls.tsx';
import css from './gallery.module.css';
import { ground, kinds } from './scenes.ts';

const services = { storage: createMemoryStore(), bridge: undefined, fetch: window.fetch.bind(window) };

/** Layers that can be taken hold of, and the controls of those that live. */
export function Workbench() {
  const [layers, setLayers] = useState<readonly CompositeLayer[]>([
    ground(),
    { ...kinds.quiz, y: 1, scale: 60 },
    { ...kinds.scoreboard, y: 36 },
    { ...kinds.countdown, x: 28, y: -33, scale: 55 },
    { ...kinds['animated-title'], y: -33, x: -18, scale: 60 },
  ]);
  const [selected, select] = useState(kinds['animated-title'].id);
  const patch = (id: string, part: Partial<CompositeLayer>): void =>
    setLayers((all) => all.map((layer) => (layer.id === id ? { ...layer, ...part } : layer)));
  const layer = layers.find(({ id }) => id === selected);
  return (
    <ServicesContext value={services}>
      <main className={css.workbench}>
        <div className={css.stage}>
          <CompositeCanvas
            layers={layers}
            currentTime={2}
            playing={false}
            selectedLayerId={selected}
            onSelectLayer={select}
            onTransformLayer={patch}
          />
        </div>
        <div className={css.controls}>
          {layer && <Controls layer={layer} patch={(part) => patch(layer.id, part)} />}
        </div>
      </main>
    </ServicesContext>
  );
}

type ControlsProps = { readonly layer: CompositeLayer; readonly patch: (part: Partial<CompositeLayer>) => void };

function Controls({ layer, patch }: ControlsProps) {
  const { quiz, scoreboard, timer } = layer;
  switch (layer.kind) {
    case 'quiz':
      return (
        <QuizControls
          value={quiz}
          change={(next) => patch({ quiz: next })}
          action={(action) => patch({ quiz: applyQuizAction(quiz, action, Date.now()) })}
          select={(index) => patch({ quiz: selectQuizItem(quiz, index) })}
        />
      );
    case 'scoreboard':
      return (
        <ScoreboardControls
          value={scoreboard}
          change={(next) => patch({ scoreboard: next })}
          score={(change) => patch({ scoreboard: change(normalizeScoreboard(scoreboard)) })}
          logo={async (side, file) => {
            const board = normalizeScoreboard(scoreboard);
            patch({ scoreboard: { ...board, [side]: { ...board[side], logo: URL.createObjectURL(file) } } });
          }}
          owner="ruth@church.test"
        />
      );
    case 'countdown':
    case 'timer':
      return (
        <TimerControls
          timer={timer}
          countdown={layer.kind === 'countdown'}
          onChange={(next) => patch({ timer: next })}
        />
      );
    default:
      return null;
  }
}
