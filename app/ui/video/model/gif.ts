/**
 * Tells a GIF by the media type of a data URL, otherwise by `.gif` at the end or before `?` or
 * `#`.
 */
export const isGifSource = (url: string): boolean =>
  /^data:/i.test(url) ? /^data:image\/gif[;,]/i.test(url) : /\.gif($|[?#])/i.test(url);
