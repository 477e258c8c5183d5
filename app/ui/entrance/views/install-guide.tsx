import { Button, Dialog } from '../../kit/index.ts';
import { AsioAttribution } from '../../mixer/views/asio-attribution.tsx';
import { DownloadLinks, WindowsDownload } from './downloads.tsx';
import css from './install.module.css';

const steps = [
  'Windows, Chrome or Edge: open the browser menu and choose Install Corvellan Halvane.',
  'macOS, Chrome or Edge: open the browser menu, then Save and share, and choose Install.',
  'macOS, Intel: the DMG is an unsigned preview; open it with a right-click. Your saved profile is preserved.',
  'macOS, Safari: open the File menu and choose Add to Dock.',
  'iPad and iPhone: press Share in Safari and choose Add to Home Screen.',
  'Windows Desktop: the installer adds a shortcut, and brings the encoder, the lighting companion and the VST3 host.',
  'Updating on Windows: quit Corvellan first, then run the new installer. Your profile stays as it is.',
  'Browser-only mode needs the native bridge to send a feed directly to YouTube.',
];

type InstallGuideProps = { readonly open: boolean; readonly onClose: () => void };

export function InstallGuide({ open, onClose }: InstallGuideProps) {
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title="Install Corvellan Halvane"
      width={600}
      actions={
        <Button aria-label="Close install guide" onClick={onClose}>
          Close
        </Button>
      }
    >
      <div className={css.guide}>
        <p>Install Corvellan Desktop on Windows, or use a browser option on other devices:</p>
        <ol className={css.steps}>
          {steps.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
        <DownloadLinks>
          <WindowsDownload />
          <a href="/" target="_blank" rel="noreferrer">
            Open Install Page
          </a>
        </DownloadLinks>
        <AsioAttribution />
      </div>
    </Dialog>
  );
}
