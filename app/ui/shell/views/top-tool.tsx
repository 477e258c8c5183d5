import type { LucideIcon } from 'lucide-react';
import { Button, type ButtonProps, Icon } from '../../kit/index.ts';
import css from './top-tool.module.css';

type WordsProps = {
  readonly sign: LucideIcon;
  readonly words: string;
  /** How it stands: seen in any window. */
  readonly state?: string | number | false;
};

/** Where the window's first line has no room for the words of a tool, its sign stands for them. */
export function ToolWords({ sign, words, state = false }: WordsProps) {
  return (
    <>
      <span className={css.sign}>
        <Icon of={sign} />
      </span>
      <span>
        <span className={css.words}>
          {words}
          {state !== false && ' · '}
        </span>
        {state}
      </span>
    </>
  );
}

/** Opens what is set once a service, at the end of the window's first line. */
export function TopTool({ sign, words, state, ...button }: WordsProps & Omit<ButtonProps, 'children'>) {
  return (
    <Button {...button} tone="quiet" title={words}>
      <ToolWords sign={sign} words={words} state={state} />
    </Button>
  );
}
