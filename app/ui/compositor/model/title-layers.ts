import { parseHexColor } from '../../../shared/hex-color.ts';
import { type TitleTemplate, titleTemplates } from '../../library/model/title-templates.ts';
import type { TextFont } from '../../program/model/text-format.ts';
import { keyframesOf, type NewId, type NewLayer, newLayerOfKind } from './layer-makers.ts';

/** `category` may be "All". */
export function matchingTemplates(
  kind: TitleTemplate['kind'],
  category: string,
  search: string,
): readonly TitleTemplate[] {
  const wanted = search.trim().toLowerCase();
  const words = (one: TitleTemplate): string =>
    [one.name, one.category, one.theme, one.layout, one.recommendedUse, one.shape, ...one.tags].join(' ').toLowerCase();
  return titleTemplates.filter(
    (one) => one.kind === kind && (category === 'All' || one.category === category) && words(one).includes(wanted),
  );
}

function fontOf({ theme, kind }: TitleTemplate): TextFont {
  if (/Wedding|Luxury/.test(theme)) return 'Serif';
  if (theme.includes('Technology')) return 'Mono';
  return kind === 'lower-third' ? 'Condensed' : 'Display';
}

/** Titles stand on dark plates and backgrounds: a theme that begins with black writes in its second colour. */
const wordColorOf = ({ color1, color2 }: TitleTemplate): string =>
  parseHexColor(color1)?.every((channel) => channel < 64) ? color2 : color1;

const depths = { Easy: 8, Intermediate: 16, Advanced: 24 } as const;

/** Seconds. */
export const templateDuration = ({ kind }: TitleTemplate): number => (kind === 'lower-third' ? 12 : 14);

/** A template's look for a layer from 0 to `duration`, fading in and out. The layer keeps its id and its turn. */
export function titleTemplatePatch(template: TitleTemplate, duration: number, newId: NewId) {
  const { kind, variation } = template;
  const isLower = kind === 'lower-third';
  const scale = isLower ? 100 : 104;
  const { rotate, enabled, ...defaults } = newLayerOfKind(kind);
  return {
    ...defaults,
    name: template.name,
    content: isLower ? template.recommendedUse : template.name.replace(/ \d+$/, ''),
    start: 0,
    duration,
    color: wordColorOf(template),
    depth: depths[template.difficulty],
    effect: template.effect,
    motion: template.animation,
    fontFamily: fontOf(template),
    fontSize: isLower ? 34 + (variation % 8) : 58 + (variation % 18),
    opacity: 98,
    scale,
    x: variation % 5 === 0 ? -6 : variation % 6 === 0 ? 6 : 0,
    y: !isLower && variation % 4 === 0 ? -8 : 0,
    titleAccent: template.color2,
    titleCategory: template.category,
    titleLayout: template.layout,
    titleSecondary: template.secondary,
    titleShape: template.shape,
    titleTemplateId: template.id,
    titleTemplateName: template.name,
    titleTheme: template.theme,
    keyframes: keyframesOf(newId, [
      ['opacity', 0, 0],
      ['opacity', Math.min(0.75, duration), 98],
      ['opacity', Math.max(0, duration - 0.75), 98],
      ['opacity', duration, 0],
      ['scale', 0, isLower ? 96 : 94],
      ['scale', Math.min(0.8, duration), scale],
    ]),
  } satisfies Partial<NewLayer>;
}

export function titleLayer(template: TitleTemplate, newId: NewId): NewLayer {
  return { ...titleTemplatePatch(template, templateDuration(template), newId), rotate: 0, enabled: true };
}
