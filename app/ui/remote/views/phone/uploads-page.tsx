/*
 * Sends photos and films from the phone to the computer, as a layer, a background or a team's
 * logo. The page only chooses a file and a destination; the file sender from the pairing does the
 * sending, and its sendings signal feeds the cards. The possible uses are built anew from the
 * scoreboards in each view, so the choice is remembered as a key and looked up again at each
 * render.
 */
import { useState } from 'react';
import { remoteMediaTypes } from '../../../../shared/remote-relay.ts';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { Choice } from '../../../kit/choice.tsx';
import { FileButton } from '../../../kit/file-button.tsx';
import { EmptyState, Notice, Progress } from '../../../kit/signs.tsx';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { Destination, Sending } from '../../engine/phone/file-sender.ts';
import { Card, Hint, Sheet } from './parts.tsx';
import { type AreaProps, usePaired } from './use-paired.ts';

type Use = { readonly name: string; readonly destination: Destination };

const asLayer: Use = { name: 'A layer', destination: { target: 'layer' } };

/**
 * Two fixed uses come first, then two for each scoreboard, home before away. Two boards therefore
 * give six choices. Only the logo uses have a layerId, and the code below tells them apart by
 * that.
 */
const usesOf = (scoreboards: readonly RemoteItem[]): readonly Use[] => [
  asLayer,
  { name: 'The background of the layers', destination: { target: 'background' } },
  ...scoreboards.flatMap((board) =>
    (['home', 'away'] as const).map((side) => ({
      name: `Logo of ${board[`${side}Name`]} (${board.name})`,
      destination: { target: `${side}-logo` as const, layerId: board.id },
    })),
  ),
];

/**
 * Unique for each use: logos differ by side and board id. The first two have no id, so their keys
 * end in the word undefined, which does no harm as their targets differ.
 */
const keyOf = ({ destination: { target, layerId } }: Use) => `${target} ${layerId}`;

export function UploadsPage({ view: { uploadsEnabled, scoreboards = [] } }: AreaProps) {
  const { files } = usePaired();
  const sendings = useSignal(files.sendings);
  const [key, setKey] = useState('');
  const uses = usesOf(scoreboards);
  // A key that no longer matches, as when its scoreboard has been removed, falls back to a plain
  // layer, so there is always a valid destination to send to.
  const chosen = uses.find((use) => keyOf(use) === key) ?? asLayer;
  // A logo must be a picture, so the file picker then offers the image types alone and the button
  // changes its words.
  const isLogo = chosen.destination.layerId !== undefined;
  // This return stands below the hooks on purpose: React needs them called in the same order on
  // every render, and uploads may be switched on or off while the page is open.
  if (!uploadsEnabled) {
    return <EmptyState title="No uploads now">Only the main window of the desktop program saves files.</EmptyState>;
  }
  return (
    <Sheet
      foot={
        <>
          <Choice
            label="Use it as"
            of={uses.map((use) => [keyOf(use), use.name])}
            value={keyOf(chosen)}
            onValue={setKey}
          />
          <FileButton
            tone="primary"
            size="large"
            accept={Object.keys(remoteMediaTypes)
              .filter((type) => !isLogo || type.startsWith('image/'))
              .join()}
            onFile={(file) => files.send(file, chosen.destination)}
          >
            {isLogo ? 'Choose a picture' : 'Choose a photo or film'}
          </FileButton>
        </>
      }
    >
      {sendings.length === 0 && (
        <EmptyState title="Nothing sent yet">
          A photo or a film of up to 100 MB goes to the layer preview, and waits there for TAKE.
        </EmptyState>
      )}
      {sendings.map((sending) => (
        <Card key={sending.id} title={sending.name}>
          <SendingState {...sending} />
        </Card>
      ))}
    </Sheet>
  );
}

/**
 * Failed and saved end a sending and show its message; the other stages show the bar.
 */
function SendingState({ stage, progress, message }: Sending) {
  if (stage === 'failed') return <Notice tone="error">{message}</Notice>;
  if (stage === 'saved') return <Hint>{message}</Hint>;
  // A full bar is not yet the end. At 0.4 the label says Sending; at 1 the file has gone over and
  // the computer is still saving. An interrupted sending keeps its bar but has its own label.
  const label = progress < 1 ? 'Sending' : 'The computer is saving it';
  return <Progress label={stage === 'interrupted' ? 'Goes on when the computer is back' : label} value={progress} />;
}
