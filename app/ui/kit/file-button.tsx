import { useRef } from 'react';
import { Button, type ButtonProps } from './button.tsx';

type FileButtonProps = Omit<ButtonProps, 'onClick'> & {
  /** As a file field takes it: `.txt,.csv`, `video/*`. */
  readonly accept: string;
} & (
    | { readonly onFile: (file: File) => void; readonly onFiles?: undefined }
    | { readonly onFiles: (files: readonly File[]) => void; readonly onFile?: undefined }
  );

/** Asks for one file, or with `onFiles` for several. The same file may be chosen again. */
export function FileButton({ accept, onFile, onFiles, ...button }: FileButtonProps) {
  const field = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button {...button} onClick={() => field.current?.click()} />
      <input
        ref={field}
        type="file"
        hidden
        multiple={onFiles !== undefined}
        accept={accept}
        onChange={({ target }) => {
          const [file, ...others] = target.files ?? [];
          target.value = '';
          if (!file) return;
          onFile?.(file);
          onFiles?.([file, ...others]);
        }}
      />
    </>
  );
}
