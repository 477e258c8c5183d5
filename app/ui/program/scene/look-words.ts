import type { Look } from './look.ts';

/** What a look says to those who don't see it; nothing for mere decoration. */
export function wordsOf(look: Look): string | undefined {
  switch (look.kind) {
    case 'title':
      return [look.text, look.secondary].filter(Boolean).join(', ');
    case 'timer':
      return [look.label, look.text].filter(Boolean).join(' ');
    case 'quiz':
      return `Q&A layer: ${look.question}${look.answer === null ? '' : ` ${look.answer}`}`;
    case 'scoreboard': {
      const { home, away } = look.board;
      return `Scoreboard: ${home.name} ${home.score}, ${away.name} ${away.score}`;
    }
    case 'symbol':
      return look.name;
    default:
      return undefined;
  }
}
