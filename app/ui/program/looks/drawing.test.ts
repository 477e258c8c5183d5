import { expect, test } from 'vitest';
import { isPlainDrawing } from './drawing.ts';

const drawing = (inside: string, before = '') => `${before}<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`;

test.each<[string, string, boolean]>([
  [
    'a logo as drawing programs write it',
    drawing(
      '<metadata>C:\\Data\\logo.svg</metadata><style>@font-face{src:url(data:font/woff2;base64,AA)}</style><path style="image-rendering:auto;color-interpolation-filters:linearRGB" d="M0 0"/>',
      '<!DOCTYPE svg [ <!ENTITY ns_svg "http://www.w3.org/2000/svg"> ]>',
    ),
    true,
  ],
  ['a picture', drawing('<image href="data:image/png;base64,AA"/>'), false],
  ['a picture under another name', drawing('<s:image xmlns:s="http://www.w3.org/2000/svg" href="a"/>'), false],
  ['a picture as a mask', drawing('<path style="mask-image:url(d&#97;ta:image/png;base64,AA)"/>'), false],
  ['a picture in an escaped style', drawing('<style>path{mask:url(d\\61 ta:image/png;base64,AA)}</style>'), false],
  ['a picture in an entity', drawing('&a;', `<!DOCTYPE svg [ <!ENTITY a "<image href='b'/>"> ]>`), false],
  ['a picture in two bytes a letter', [...drawing('<image href="a"/>')].join('\0'), false],
  ['a filter', drawing('<filter id="a"/><path filter="url(#a)"/>'), false],
  ['a blur', drawing('<path style="filter:blur(90px)"/>'), false],
])('%s', (_, svg, isPlain) => expect(isPlainDrawing(svg)).toBe(isPlain));
