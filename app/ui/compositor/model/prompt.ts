import { type GraphicElementPreset, graphicElementPresets } from '../../library/model/graphic-elements.ts';
import { type MotionBackgroundPreset, motionBackgroundPresets } from '../../library/model/motion-backgrounds.ts';
import { type NewLayer, newLayerOfKind } from './layer-makers.ts';

/** What a few words ask for. */
export type Wish =
  | { readonly kind: 'image' | 'text'; readonly layer: NewLayer }
  | { readonly kind: 'element'; readonly preset: GraphicElementPreset }
  | { readonly kind: 'background'; readonly preset: MotionBackgroundPreset };

/** Looks for keywords, no more: it answers at once and needs no network. */
export function readPrompt(prompt: string): Wish | undefined {
  const lower = prompt.toLowerCase();
  const says = (...words: readonly string[]): boolean => words.some((word) => lower.includes(word.toLowerCase()));
  /** What the first keyword that occurs stands for. */
  const pick = <const T>(choices: Readonly<Record<string, T>>): T | undefined =>
    Object.entries(choices).find(([word]) => says(word))?.[1];

  if (says('image', 'photo', 'picture')) {
    const layer: NewLayer = {
      ...newLayerOfKind('image'),
      name: 'Prompt Image Layer',
      aiPrompt: prompt,
      content: prompt,
      effect: pick({ glow: 'glow', soft: 'glass' }) ?? 'shadow',
      imageBlend: pick({ screen: 'screen', overlay: 'overlay' }) ?? 'normal',
      imageMask: pick({ circle: 'circle', cross: 'wide-cross' }) ?? 'rounded',
      removeBackground: says('remove background', 'transparent'),
    };
    return { kind: 'image', layer };
  }

  const element = graphicElementPresets.find(({ name }) => says(name));
  if (element && says('cross', 'dove', 'bible', 'flame', 'crown')) {
    const effect = pick({ neon: 'neon', glass: 'glass' }) ?? element.effect;
    const motion = pick({ spin: 'rotate', pulse: 'pulse' }) ?? element.motion;
    return { kind: 'element', preset: { ...element, effect, motion } };
  }

  if (says('text', 'title', 'word')) {
    const layer: NewLayer = {
      ...newLayerOfKind('animated-title'),
      name: 'Prompt Text',
      aiPrompt: prompt,
      content: prompt.replace(/animated|text|title|word/gi, '').trim() || 'Worship',
      color: pick({ gold: '#f6c85f', blue: '#70a7ff' }) ?? '#f8fbff',
      effect: pick({ neon: 'neon', outline: 'outline' }) ?? 'glow',
      motion: pick({ type: 'typewriter', shimmer: 'shimmer' }) ?? 'blur-in',
    };
    return { kind: 'text', layer };
  }

  const named = pick({
    fire: 'Revival Stage Fire',
    baptism: 'Baptism Light Well',
    water: 'Deep Waters',
    star: 'Heaven Star Chamber',
  });
  const scene =
    motionBackgroundPresets.find(({ name }) => says(name)) ??
    motionBackgroundPresets.find(({ name }) => name === named) ??
    motionBackgroundPresets.find(({ content }) => says(content.split(' ')[0] ?? content)) ??
    motionBackgroundPresets[0];
  if (!scene || prompt === '') return undefined;
  const effect = pick({ neon: 'neon', soft: 'glass' }) ?? scene.effect;
  const motion = pick({ fast: 'shimmer', slow: 'ken-burns' }) ?? scene.motion;
  return { kind: 'background', preset: { ...scene, content: prompt, effect, motion } };
}
