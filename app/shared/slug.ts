/** A name as one word of small letters, digits and hyphens. */
export function slugify(text: string, otherwise = 'none'): string {
  return (
    text
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || otherwise
  );
}
