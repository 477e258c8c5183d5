import { labelsOf } from '../../../shared/labels-of.ts';
import { slugify } from '../../../shared/slug.ts';

type StyleTraits = {
  readonly label: string;
  /** It has points or lines, on which a blur can be seen. */
  readonly detailed?: true;
};

/** What a background without media is painted as, by its stored name, in the order in which they are offered. */
const styles = {
  gradient: { label: 'Gradient' },
  solid: { label: 'Solid' },
  mesh: { label: 'Mesh' },
  stripes: { label: 'Stripes' },
  aurora: { label: 'Aurora' },
  'light-beams': { label: 'Light Beams', detailed: true },
  prism: { label: 'Prism' },
  particles: { label: 'Particles', detailed: true },
  'stained-glass': { label: 'Stained Glass' },
  procedural: { label: 'Procedural Shader' },
  imported: { label: 'Imported', detailed: true },
} as const satisfies Readonly<Record<string, StyleTraits>>;

export type BackgroundStyle = keyof typeof styles;

export const backgroundStyles: Readonly<Record<BackgroundStyle, StyleTraits>> = styles;

export const backgroundStyleLabels = labelsOf(backgroundStyles);

const isStyle = (name: string): name is BackgroundStyle => Object.hasOwn(styles, name);

/** Files bring any name. */
export function backgroundStyleOf(name: string): BackgroundStyle {
  const slug = slugify(name);
  return isStyle(slug) ? slug : 'gradient';
}
