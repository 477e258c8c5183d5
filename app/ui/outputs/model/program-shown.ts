import { FOLLOW_MAIN } from './channels.ts';
import type { OutputChannel } from './output-channel.ts';

/** Whether one of the open outputs shows Program. While nobody knows which are open, it is taken for granted. */
export function isProgramShown(open: readonly string[] | undefined, channels: readonly OutputChannel[]): boolean {
  if (!open) return true;
  const onItsOwn = channels
    .filter(({ content, contentCueId = FOLLOW_MAIN }) => content || contentCueId !== FOLLOW_MAIN)
    .map(({ id }) => id);
  return open.some((key) => !onItsOwn.some((id) => key === `channel:${id}`));
}
