import { Upload } from 'lucide-react';
import { useState } from 'react';
import { FileButton, Icon } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { userUploads } from '../engine/user-uploads.ts';
import css from './upload-controls.module.css';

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
    <FileButton accept={accept} busy={busy} onFile={send}>
      <Icon of={Upload} />
      {children}
    </FileButton>
  );
}

export function UploadStatus() {
  const { text, hasFailed } = useSignal(useEngine(userUploads).uploadStatus);
  return (
    <output title={text} className={names(css.status, hasFailed && css.failed)}>
      {text}
    </output>
  );
}
