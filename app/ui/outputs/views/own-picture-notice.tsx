import { Button, Notice } from '../../kit/index.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { FOLLOW_MAIN, OWN_PICTURE } from '../model/channels.ts';
import { setOutputContent } from '../operations/channels.ts';

/** Stands while a channel shows a picture of its own: no TAKE and no fade to black reach it, which nobody expects. */
export function OwnPictureNotice({ channelId }: { readonly channelId: string | null }) {
  const shell = useShell();
  const channel = useSelected(({ outputs }) => outputs.channels.find(({ id }) => id === channelId));
  if (!channel?.content) return null;
  const follow = () => shell.run(setOutputContent, channel, FOLLOW_MAIN);
  return (
    <Notice tone="warn" action={<Button onClick={follow}>Follow Main Program</Button>}>
      {OWN_PICTURE}
    </Notice>
  );
}
