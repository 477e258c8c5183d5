import { expect, test } from 'vitest';
import { type ColorGrade, defaultColorGrade } from '../model/color-grade.ts';
import type { GradeCurveKey } from '../model/grade-curves.ts';
import { gradeShaderChunk, setGradeInputs } from './grade-shader.ts';

const gl = new OffscreenCanvas(1, 1).getContext('webgl2');
if (!gl) throw new Error('This browser has no WebGL');
const program = gl.createProgram();
for (const [type, text] of [
  [gl.VERTEX_SHADER, 'void main() { gl_Position = vec4(0.0, 0.0, 0.0, 1.0); gl_PointSize = 1.0; }'],
  [
    gl.FRAGMENT_SHADER,
    `precision highp float; ${gradeShaderChunk}
     uniform vec3 color; out vec4 pixel; void main() { pixel = vec4(gradeColor(color), 1.0); }`,
  ],
] as const) {
  const shader = gl.createShader(type);
  if (!shader) throw new Error('No shader');
  gl.shaderSource(shader, `#version 300 es\n${text}`);
  gl.compileShader(shader);
  gl.attachShader(program, shader);
}
gl.linkProgram(program);
// biome-ignore lint/correctness/useHookAtTopLevel: the name is WebGL’s, not React’s
gl.useProgram(program);
gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());

type Color = [number, number, number];
const none = defaultColorGrade();
const wheel = (name: keyof ColorGrade['wheels'], rgb: Color, master = 0) => ({
  wheels: { ...none.wheels, [name]: { rgb, master } },
});
const line = (key: GradeCurveKey, left: number, right = left) => ({
  curves: { ...none.curves, [key]: [left, right].map((y, x) => ({ x, y })) },
});

test.each<[string, Partial<ColorGrade>, Color, Color]>([
  ['a grade that is off', { exposure: 2, enabled: false }, [0.2, 0.4, 0.6], [0.2, 0.4, 0.6]],
  ['a stop more', { exposure: 1 }, [0.25, 0.75, 0.1], [0.5, 1, 0.2]],
  ['half of it', { exposure: 1, strength: 0.5 }, [0.25, 0.75, 0.1], [0.375, 0.875, 0.15]],
  ['warmth', { temperature: 1 }, [0.5, 0.5, 0.5], [0.595, 0.5, 0.42]],
  ['tint', { tint: 1 }, [0.5, 0.5, 0.5], [0.459, 0.595, 0.459]],
  ['lift', wheel('lift', [0.5, 0, -0.5], 0.5), [0.2, 0.2, 0.2], [0.4, 0.3, 0.2]],
  ['gamma', wheel('gamma', [1, 0, 0]), [0.25, 0.25, 0], [0.453, 0.25, 0]],
  ['gain', wheel('gain', [0, 0.5, -1], -0.5), [0.4, 0.4, 0.4], [0.2, 0.4, 0]],
  ['offset', wheel('offset', [0, 0, 0.4], 0.4), [0.2, 0.2, 0.2], [0.3, 0.3, 0.4]],
  ['contrast around its pivot', { contrast: 2, pivot: 0.25 }, [0.25, 0.5, 0.1], [0.25, 0.75, 0]],
  ['no saturation', { saturation: 0 }, [0.2, 0.4, 0.6], [0.6, 0.6, 0.6]],
  ['the luma curve', line('luma', 1, 0), [0.25, 0.25, 0.25], [0.75, 0.75, 0.75]],
  ['one channel, up to its last column', line('green', 1, 0), [0.2, 1, 0.6], [0.2, 0, 0.6]],
  ['a hue turned by a third', line('hueHue', 0.5 + 1 / 3), [0.8, 0.2, 0.4], [0.4, 0.8, 0.2]],
  ['grey under hue curves', line('hueSat', 1), [0.5, 0.5, 0.5], [0.5, 0.5, 0.5]],
  ['light by hue', line('hueLuma', 0.6), [0.5, 0.5, 0.5], [0.6, 0.6, 0.6]],
  ['saturation by luma', line('lumaSat', 0.25), [0.8, 0.4, 0.4], [0.8, 0.6, 0.6]],
  ['saturation by itself', line('satSat', 0, 0.5), [0.8, 0.4, 0.4], [0.8, 0.6, 0.6]],
  ['light by saturation', line('satLuma', 0.5, 0.1), [0.8, 0.4, 0.4], [0.6, 0.2, 0.2]],
])('%s', (_, change, given, wanted) => {
  setGradeInputs(gl, program, { ...none, ...change });
  gl.uniform3f(gl.getUniformLocation(program, 'color'), ...given);
  gl.drawArrays(gl.POINTS, 0, 1);
  const pixel = new Uint8Array(4);
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
  expect([...pixel].map((part) => part / 255)).toEqual([...wanted, 1].map((part) => expect.closeTo(part, 2)));
});
