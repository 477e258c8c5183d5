import { accentFallback } from './layer-content.ts';
import type { Picture } from './picture.ts';
import type { LayerPart } from './scene-layer.ts';

const isCard = ({ content }: LayerPart): boolean => content.kind === 'painted' && content.look.kind === 'placeholder';

function withoutOwnCard(part: LayerPart): LayerPart {
  const { content } = part;
  if (content.kind !== 'live') return part;
  const { source } = content;
  const placeholder = content.placeholder?.look.kind === 'placeholder' ? null : content.placeholder;
  const wordless = source.type === 'camera' ? { ...source, isWordless: true } : source;
  return { ...part, content: { ...content, placeholder, source: wordless } };
}

const REFUSED = 'Drawings with pictures or soft shadows aren’t shown. Save it as PNG';

/** For the operator: a drawing that no window paints has a card that says so. */
export function withRefusalsNamed(picture: Picture, refused: readonly string[]): Picture {
  if (refused.length === 0) return picture;
  const named = (part: LayerPart): LayerPart => {
    const { content } = part;
    if (content.kind !== 'painted' || content.look.kind !== 'image' || !refused.includes(content.look.source))
      return part;
    return { ...part, content: { ...content, look: { kind: 'placeholder', text: REFUSED, color: accentFallback } } };
  };
  return picture.map((part) => (part.kind === 'layer' ? { ...part, parts: part.parts.map(named) } : part));
}

/** Without the cards that name what is missing: they are written for the operator. */
export const forAudience = (picture: Picture): Picture =>
  picture.map((part) =>
    part.kind === 'layer' ? { ...part, parts: part.parts.filter((one) => !isCard(one)).map(withoutOwnCard) } : part,
  );
