import { gradeShaderChunk } from './grade-shader.ts';

/** One triangle that covers the canvas, with the picture's first row at the top. */
export const vertexShader = `#version 300 es
out vec2 uv;
void main() {
  vec2 corner = vec2((gl_VertexID & 1) * 2, gl_VertexID & 2);
  uv = vec2(corner.x, 1.0 - corner.y);
  gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
}`;

export const keyModes = { off: 0, chroma: 1, ai: 2 } as const;

/** Table, grade and key. Pictures come and go with their colours multiplied by alpha, as canvases hold them. */
export const fragmentShader = `#version 300 es
precision highp float;
in vec2 uv;
out vec4 pixel;
uniform sampler2D video, person;
uniform highp sampler3D cube;
uniform vec3 dmin, dmax, keyColor;
uniform float amount, size, keyMode, hasMask, similarity, feather, spill, subjectThreshold;
${gradeShaderChunk}

// Blended here: not every graphics processor filters a texture of floats.
vec3 lookUp(vec3 color) {
  vec3 place = clamp((color - dmin) / (dmax - dmin), 0.0, 1.0) * (size - 1.0);
  ivec3 low = ivec3(min(floor(place), size - 2.0));
  vec3 part = place - vec3(low);
  #define POINT(r, g, b) texelFetch(cube, low + ivec3(r, g, b), 0).xyz
  #define ALONG_RED(g, b) mix(POINT(0, g, b), POINT(1, g, b), part.x)
  return mix(mix(ALONG_RED(0, 0), ALONG_RED(1, 0), part.y), mix(ALONG_RED(0, 1), ALONG_RED(1, 1), part.y), part.z);
}

float least(vec3 c) { return min(c.r, min(c.g, c.b)); }
float most(vec3 c) { return max(c.r, max(c.g, c.b)); }

// By hue and saturation alone, so that a shadow on the wall goes too. A grey wall has neither.
float keyDistance(vec3 color) {
  vec3 apart = color - keyColor;
  if (most(keyColor) - least(keyColor) < 0.15) return length(apart) / 1.7320508;
  return length(vec2(dot(apart, vec3(-0.168736, -0.331264, 0.5)), dot(apart, vec3(0.5, -0.418688, -0.081312))));
}

void main() {
  vec4 given = texture(video, uv);
  float alpha = given.a;
  vec3 source = given.rgb / max(alpha, 1e-4);
  vec3 color = source;
  if (amount > 0.0) color = mix(source, lookUp(source), amount);
  color = clamp(gradeColor(color), 0.0, 1.0);
  if (keyMode == ${keyModes.chroma}.0) {
    alpha *= smoothstep(similarity, similarity + max(0.001, feather), keyDistance(source));
    vec3 despilled = mix(color, vec3(least(color)), step(most(keyColor), keyColor));
    color = mix(color, despilled, spill * (1.0 - alpha));
  } else if (keyMode == ${keyModes.ai}.0 && hasMask > 0.5) {
    float confidence = textureLod(person, uv, 0.0).r;
    alpha *= smoothstep(max(0.0, subjectThreshold - 0.12), min(1.0, subjectThreshold + 0.12), confidence);
  }
  pixel = vec4(color * alpha, alpha);
}`;
