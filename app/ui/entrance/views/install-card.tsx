import { useState } from 'react';
import { Button, Disclosure, Row } from '../../kit/index.ts';
import { AsioAttribution } from '../../mixer/views/asio-attribution.tsx';
import { DownloadLinks } from './downloads.tsx';
import css from './install.module.css';
import { InstallGuide } from './install-guide.tsx';

type InstallCardProps = {
  /** Inside the desktop program there is little to install: the card is closed. */
  readonly open: boolean;
  /** The browser's own offer, while it has one. */
  readonly takeOffer: (() => Promise<boolean>) | undefined;
  readonly say: (sentence: string) => void;
};

export function InstallCard({ open, takeOffer, say }: InstallCardProps) {
  const [guideOpen, setGuideOpen] = useState(false);

  async function install(): Promise<void> {
    if (takeOffer) return say((await takeOffer()) ? 'Install started' : 'Install dismissed');
    setGuideOpen(true);
    say('Install guide opened');
  }

  return (
    <Disclosure title="Install app mode" open={open}>
      <div className={css.card}>
        <Row gap={16}>
          <p>
            Use the Windows Desktop installer for full streaming. Browser-only mode still runs the control room, but
            YouTube feed output needs the local bridge.
          </p>
          <Button onClick={() => void install()}>Install App</Button>
        </Row>
        <DownloadLinks />
        <AsioAttribution />
      </div>
      <InstallGuide open={guideOpen} onClose={() => setGuideOpen(false)} />
    </Disclosure>
  );
}
