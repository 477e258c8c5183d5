import type { Cue } from '../../queue/model/cue.ts';
import { layerContent } from './layer-content.ts';
import { imagesOf } from './look.ts';
import { pictureHeight, pictureWidth } from './scene.ts';

const picture = { width: pictureWidth, height: pictureHeight };
const atRest = { now: 0, time: 0, playing: false, repeats: false, since: 0, camera: '', isEdited: false };

/** The addresses of all images that a cue is painted with, whenever in it they come. */
export const imagesOfCue = ({ composition }: Cue): readonly string[] =>
  (composition?.layers ?? []).flatMap((layer) => {
    const content = layer.enabled ? layerContent(layer, picture, atRest, null) : null;
    return content && content.kind !== 'live' ? imagesOf(content) : [];
  });
