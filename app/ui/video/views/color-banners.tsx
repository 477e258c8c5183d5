/*
 * Shows the operator two kinds of notices: troubles with colours, and new shared LUTs to download.
 * Troubles are pushed in by the engine through a subscription, while the LUT list is asked for
 * once the banner is mounted. The two parts share no state, so dismissing one leaves the other
 * alone.
 */
import { useEffect, useState } from 'react';
import { Button, Notice, Row } from '../../kit/index.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { onColorTrouble } from '../engine/color-trouble.ts';
import { checkSharedLutUpdates, downloadSharedLuts } from '../engine/shared-luts.ts';
import type { SharedLutItem } from '../model/shared-lut.ts';

export default function ColorBanners() {
  return (
    <>
      <ColorTroubleBanners />
      <SharedLutUpdateBanner />
    </>
  );
}

/** The audience sees the original picture, in this window or in an output: the operator has to know why. */
function ColorTroubleBanners() {
  // The latest sentence of each source, by what it is about; an empty one stays in the map but is
  // not drawn.
  const [told, setTold] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(
    () => onColorTrouble(({ about, sentence }) => setTold((before) => new Map(before).set(about, sentence))),
    [],
  );
  // Goes by the sentence, not the source: two sources with the same sentence share one notice, and
  // one click removes both.
  const dismiss = (trouble: string) => setTold(new Map([...told].filter(([, sentence]) => sentence !== trouble)));
  return [...new Set(told.values())]
    .filter((sentence) => sentence !== '')
    .map((sentence) => (
      <Notice key={sentence} tone="warn" action={<Button onClick={() => dismiss(sentence)}>Dismiss</Button>}>
        {sentence}
      </Notice>
    ));
}

function SharedLutUpdateBanner() {
  const { fetch } = useServices();
  const [fresh, setFresh] = useState<readonly SharedLutItem[]>([]);
  const status = useStatus();
  const { text, tone, isBusy } = useSignal(status);
  const [isDismissed, setDismissed] = useState(false);
  // A failed check is passed over in silence: the list stays empty and no banner appears.
  useEffect(() => void checkSharedLutUpdates(fetch).then(setFresh, () => {}), [fetch]);
  // Text alone keeps the banner up, so the closing message can still be read after the list has
  // been emptied.
  if (isDismissed || (fresh.length === 0 && !text)) return null;

  const download = () =>
    status.attempt(async (say) => {
      await downloadSharedLuts(fetch, fresh, (done, total) => say(`Downloading LUTs ${done}/${total}`));
      // Reached only when the download succeeds; after a failure the list remains, and with it the
      // button to try again.
      setFresh([]);
      return 'New LUTs downloaded for offline use';
    }, 'A LUT download was unavailable');

  const actions = (
    <Row>
      {fresh.length > 0 && (
        <Button busy={isBusy} onClick={download}>
          Download new LUTs
        </Button>
      )}
      <Button disabled={isBusy} onClick={() => setDismissed(true)}>
        Dismiss
      </Button>
    </Row>
  );
  return (
    <aside aria-label="New shared LUTs">
      <Notice tone={tone === 'failure' ? 'error' : 'info'} action={actions}>
        {fresh.length > 0 && <strong>{`${fresh.length} new LUT${fresh.length === 1 ? '' : 's'} available `}</strong>}
        {text}
      </Notice>
    </aside>
  );
}
