import { createContext, type ReactNode, useContext, useState } from 'react';
import type { PatchedFixture } from '../../../../shared/lighting/show.ts';

/** Draws a dialog, which is given the way to close it. */
type DrawDialog = (close: () => void) => ReactNode;

const OpenDialog = createContext<(draw: DrawDialog) => void>(() => {});

/** For a menu's entry, whose row may be gone before the dialog is. */
export const useOpenDialog = () => useContext(OpenDialog);

/** For the view in the slot `lighting-save-template`, which is drawn as a dialog of this light. */
export const TemplateRequest = createContext<{ readonly fixture: PatchedFixture; close(): void } | undefined>(
  undefined,
);

export function LightingDialogs({ children }: { readonly children: ReactNode }) {
  const [shown, setShown] = useState<ReactNode>();
  const [open] = useState(() => (draw: DrawDialog) => setShown(draw(() => setShown(undefined))));
  return (
    <OpenDialog value={open}>
      {children}
      {shown}
    </OpenDialog>
  );
}
