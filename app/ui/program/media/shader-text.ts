/*
 * Builds the GLSL for the moving backgrounds: one vertex shader for all, and a fragment shader for
 * each pattern, with that pattern's colour expression set into a shared `main`. The expressions
 * use the locals and helpers around them, such as `n`, `rays` and `stars`, so a rename there has
 * to reach them too. `main` first works out place, clouds, rays and rings, then the pattern's
 * colour, then contrast, saturation and brightness, and clamps last. It takes `corner` from the
 * pixel's position, since frames are drawn below one another on one canvas and each must start at
 * its own origin.
 */
import type { PatternStyle } from '../model/procedural.ts';

/** The corners of the picture, as they are. */
export const vertexShader = `#version 300 es
in vec2 place;
void main() { gl_Position = vec4(place, 0.0, 1.0); }
`;

/** Every number of `ProceduralParams` that the shader takes as it is. */
export const plainInputs = [
  'randomSeed',
  'scale',
  'brightness',
  'contrast',
  'saturation',
  'glow',
  'noise',
  'wind',
  'intensity',
  'density',
  'particleCount',
  'turbulence',
] as const;

/** The colour of each moving background. `n` and `m` are clouds, large and small; `near` is 1 in the middle. */
const patterns: Readonly<Record<PatternStyle, string>> = {
  0: 'base + color3 * (0.65 * rays + pow(near, 3.0))',
  1: 'mix(vec3(0.02, 0.025, 0.04), base, 1.3 * n) + stars(uv + 0.05 * flow) * glow',
  2: 'mix(0.25 * color1, color2, n) + 1.8 * color3 * stars(uv + n) + color2 * pow(near, 5.0)',
  3: 'mix(color1, color2, 0.5 + 0.5 * sin(18.0 * (p.y + n) + time)) + 0.28 * color3 * (1.0 - ring)',
  4: 'mix(vec3(0.06, 0.01, 0.0), color1, smoothstep(0.2, 1.0, n + p.y + 0.45)) + color2 * m * m * m',
  5: 'mix(0.45 * color1, color2, n) + color3 * smoothstep(0.2, 0.92, p.y + 0.6 * n)',
  6: 'mix(color1, color2, 0.5 + 0.5 * sin(8.0 * n + 4.0 * p.x + time)) + 0.35 * color3 * m',
  7: 'mix(0.18 * color1, color2, lineGrid + smoothstep(0.9, 1.0, ring)) + 0.42 * color3 * rays',
  8: 'mix(vec3(0.0, 0.06, 0.06), color1, lineGrid + smoothstep(0.96, 1.0, sin(80.0 * (uv.y - 0.22 * time)))) + color2 * stars(uv + vec2(0.0, 0.1 * time))',
  9: 'mix(color1, color2, n) + 1.8 * (color3 + vec3(0.4, 0.28, 0.08)) * stars(uv + 0.4 * flow)',
  10: 'mix(vec3(0.02, 0.08, 0.06), color2, 0.8 * n) + 1.2 * stars(uv + vec2(0.0, 0.04 * time))',
  11: 'mix(vec3(0.08, 0.06, 0.04), color1, pow(near, 2.2)) + 0.8 * color3 * rays',
  12: 'mix(color1, color2, 0.5 + 0.5 * sin(8.0 * p.x + 4.0 * n + time)) + 0.9 * color3 * stars(uv)',
};

/** Any other number draws the last one. */
export const patternOf = (style: number): PatternStyle =>
  Object.hasOwn(patterns, style) ? (style as PatternStyle) : 12;

/**
 * Object keys are strings, and a `Map` tells '3' from 3, so they are turned back into the numbers
 * under which the renderer keeps its programs. Here `patternOf` only narrows the type: each key is
 * in the table, so 3 stays 3, whereas a style of 13 or 1.5 from elsewhere would become 12.
 * Whole-number keys come in rising order, so with 0 and 1 built, the renderer's `unprepared` gives
 * 2. This runs as the module loads and has to stay below `patterns` and `patternOf`, which can't
 * be read before their own lines have run.
 */
export const everyPattern = Object.keys(patterns).map((style) => patternOf(Number(style)));

/**
 * A program for each pattern. In one for all, a computer without a graphics processor works out all thirteen for each
 * pixel; from this the compiler leaves out whatever the pattern doesn't use.
 */
export const proceduralFragmentShader = (style: PatternStyle): string => `#version 300 es
precision highp float;
uniform vec2 corner, size;
uniform float time, direction, rotation;
uniform float ${plainInputs.join(', ')};
uniform vec3 color1, color2, color3;
out vec4 pixel;

float hash(vec2 v) { return fract(sin(dot(v + randomSeed, vec2(127.1, 311.7))) * 43758.5453123); }

float soft(vec2 v) {
  vec2 cell = floor(v), f = fract(v);
  f = f * f * (3.0 - 2.0 * f);
  return mix(
    mix(hash(cell), hash(cell + vec2(1.0, 0.0)), f.x),
    mix(hash(cell + vec2(0.0, 1.0)), hash(cell + vec2(1.0, 1.0)), f.x), f.y);
}

float fbm(vec2 v) {
  float sum = 0.0, amplitude = 0.5;
  for (int octave = 0; octave < 5; octave++) {
    sum += soft(v) * amplitude;
    v = vec2(1.6 * v.x - 1.2 * v.y, 1.2 * v.x + 1.6 * v.y) + 0.05 * time;
    amplitude *= 0.52;
  }
  return sum;
}

float stars(vec2 v) {
  float grid = max(18.0, 0.7 * particleCount);
  vec2 cell = v * grid;
  float dot_ = 1.0 - smoothstep(0.0, 0.18, length(fract(cell) - 0.5));
  return dot_ * step(0.93, hash(floor(cell)));
}

void main() {
  vec2 uv = (gl_FragCoord.xy - corner) / size;
  vec2 p = (uv - 0.5) * vec2(size.x / size.y, 1.0);
  float c = cos(rotation), s = sin(rotation);
  p = vec2(p.x * c + p.y * s, -p.x * s + p.y * c);
  vec2 flow = vec2(cos(direction), sin(direction)) * time * (0.18 + wind);
  vec2 q = p * 1.8 / max(0.12, scale) + flow;
  float radial = length(p);
  float near = max(0.0, 1.0 - radial);
  float n = fbm(q * (2.0 + 2.0 * turbulence));
  float m = fbm(q * 5.0 + vec2(0.12 * time, -0.09 * time));
  float rays = pow(max(0.0, sin(9.0 * atan(p.y, p.x) + 0.8 * time)), 8.0);
  float ring = abs(sin((18.0 * radial - 1.6 * time) * (1.0 + density)));
  float lineGrid = smoothstep(0.96, 1.0, sin((p.x + p.y + 0.12 * time) * 34.0));
  vec3 base = mix(color1, color2, smoothstep(0.05, 0.95, n));
  vec3 color = ${patterns[style]};
  color += m * noise * 0.12;
  color = (color - 0.5) * contrast + 0.5;
  color = mix(vec3(dot(color, vec3(0.299, 0.587, 0.114))), color, saturation);
  color = color * brightness * intensity + near * near * glow * 0.24;
  pixel = vec4(clamp(color, 0.0, 1.0), 1.0);
}
`;
