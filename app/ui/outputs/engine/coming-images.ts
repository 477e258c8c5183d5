import { isListOf, isText } from '../../../shared/check.ts';
import { remembered, steady } from '../../../shared/keep.ts';
import { imageCache } from '../../program/looks/images.ts';
import { type Production, previewCue } from '../../program/model/derived.ts';
import { imagesOfCue } from '../../program/scene/cue-images.ts';
import type { Shell } from '../../shell/shell.ts';

const COMING_CHANNEL = 'corvellan-halvane-coming-images';
/** What an output says that has just opened. */
const ASK = 'ask';
const isAddresses = isListOf(isText);

const imagesOf = remembered(imagesOfCue);
const comingImages = steady((production: Production): readonly string[] => imagesOf(previewCue(production)));

/** Tells this computer's outputs which images the next TAKE will need: a large one takes longer than an audience waits. */
export function announceComingImages(shell: Shell): () => void {
  const outputs = new BroadcastChannel(COMING_CHANNEL);
  const tell = (): void => outputs.postMessage(comingImages(shell.state));
  // Another console may speak here too: two that answered each other would never end.
  outputs.onmessage = ({ data }) => void (data === ASK && tell());
  const stop = shell.watch(comingImages, tell);
  tell();
  return () => {
    stop();
    outputs.close();
  };
}

/** For an output: has them ready. */
export function loadComingImages(): () => void {
  const console = new BroadcastChannel(COMING_CHANNEL);
  console.onmessage = ({ data }) => {
    if (isAddresses(data)) for (const address of data) imageCache.find(address);
  };
  console.postMessage(ASK);
  return () => console.close();
}
