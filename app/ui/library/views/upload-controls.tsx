import { Upload } from 'lucide-react';
import { useState } from 'react';
import { FileButton, Icon } from '../../kit/index.ts';

type UploadButtonProps = {
  readonly accept?: string;
  readonly upload: (file: File) => Promise<unknown>;
  readonly children: string;
};

/** Asks for a picture or a film, and turns while it is sent. */
export function UploadButton({ accept = 'image/*,video/*', upload, children }: UploadButtonProps) {
  const [busy, setBusy] = useState(false);
  const send = (file: File): void => {
    setBusy(true);
    void upload(file).finally(() => setBusy(false));
  };
  return (
    // The browser's films are without those of an iPhone.
    <FileButton accept={accept.replace('video/*', 'video/*,.mov')} busy={busy} onFile={send}>
      <Icon of={Upload} />
      {children}
    </FileButton>
  );
}
