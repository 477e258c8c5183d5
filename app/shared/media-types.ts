const mediaTypes = new Map(
  Object.entries({
    avif: 'image/avif',
    bmp: 'image/bmp',
    gif: 'image/gif',
    jpeg: 'image/jpeg',
    jpg: 'image/jpeg',
    png: 'image/png',
    svg: 'image/svg+xml',
    webp: 'image/webp',
    avi: 'video/x-msvideo',
    m4v: 'video/mp4',
    mkv: 'video/x-matroska',
    mov: 'video/quicktime',
    mp4: 'video/mp4',
    ogv: 'video/ogg',
    webm: 'video/webm',
    aac: 'audio/aac',
    flac: 'audio/flac',
    m4a: 'audio/mp4',
    mp3: 'audio/mpeg',
    ogg: 'audio/ogg',
    wav: 'audio/wav',
    css: 'text/css; charset=utf-8',
    cube: 'text/plain; charset=utf-8',
    html: 'text/html; charset=utf-8',
    js: 'text/javascript; charset=utf-8',
    txt: 'text/plain; charset=utf-8',
    json: 'application/json',
    wasm: 'application/wasm',
    woff2: 'font/woff2',
  }),
);

/** What a file is by the end of its name, whatever its sender has called it. */
export function mediaTypeOf(name: string): string {
  const [, extension = ''] = /\.(\w+)$/.exec(name) ?? [];
  return mediaTypes.get(extension.toLowerCase()) ?? 'application/octet-stream';
}
