import { createContext } from 'react';

export type PictureContextValue = {
  /** One of the pictures that a window shows, by name: Preview or Program. */
  readonly surface: string;
  /** Pixels of the screen for each one of the picture. */
  readonly pixels: number;
  /** Whether anybody can see the picture. */
  readonly isSeen: boolean;
  /** Hears how long a layer's video is, in seconds, once that is known. */
  readonly onMediaMetadata?: ((layerId: string, duration: number) => void) | undefined;
};

export const PictureContext = createContext<PictureContextValue>({ surface: '', pixels: 1, isSeen: true });
