import { type ColorGrade, isColorGradeActive } from '../model/color-grade.ts';
import { bakeGradeCurves, CURVE_COLUMNS, type GradeCurveKey, gradeCurveKeys } from '../model/grade-curves.ts';

const row = (key: GradeCurveKey): number => gradeCurveKeys.indexOf(key);

/** For a fragment shader of GLSL ES 3.00, which passes each colour through `gradeColor`. */
export const gradeShaderChunk = `
uniform float gradeOn, gradeMix, exposure, contrast, pivot, saturation;
uniform vec2 balance;
uniform vec4 lift, gamma, gain, offset;
uniform highp sampler2D gradeCurves;

// Blended here: not every graphics processor filters a texture of floats.
float curve(float x, int row) {
  float place = clamp(x, 0.0, 1.0) * ${CURVE_COLUMNS - 1}.0;
  int column = int(place);
  float left = texelFetch(gradeCurves, ivec2(column, row), 0).r;
  float right = texelFetch(gradeCurves, ivec2(min(${CURVE_COLUMNS - 1}, column + 1), row), 0).r;
  return mix(left, right, fract(place));
}

vec3 rgbHsv(vec3 c) {
  float most = max(c.r, max(c.g, c.b));
  float span = most - min(c.r, min(c.g, c.b));
  vec3 apart = (c.gbr - c.brg) / (span + 1e-10);
  float sixths = most == c.r ? apart.r : most == c.g ? 2.0 + apart.g : 4.0 + apart.b;
  return vec3(fract(sixths / 6.0), span / (most + 1e-10), most);
}

vec3 hsvRgb(vec3 hsv) {
  vec3 k = mod(vec3(5.0, 3.0, 1.0) + 6.0 * hsv.x, 6.0);
  return hsv.z * (1.0 - hsv.y * clamp(min(k, 4.0 - k), 0.0, 1.0));
}

vec3 gradeColor(vec3 given) {
  if (gradeOn < 0.5) return given;
  vec3 c = given * exp2(exposure);
  c *= exp2(vec3(0.25, 0.0, -0.25) * balance.x + vec3(-0.125, 0.25, -0.125) * balance.y);
  c += (lift.rgb + lift.a) * 0.25 * (1.0 - clamp(c, 0.0, 1.0));
  c = pow(max(c, 0.0), 1.0 / max(vec3(0.1), 1.0 + (gamma.rgb + gamma.a) * 0.75));
  c *= max(vec3(0.0), 1.0 + gain.rgb + gain.a);
  c += (offset.rgb + offset.a) * 0.25;
  c = clamp((c - pivot) * contrast + pivot, 0.0, 1.0);

  float luma = dot(c, vec3(0.2126, 0.7152, 0.0722));
  c += curve(luma, ${row('luma')}) - luma;
  c = clamp(vec3(curve(c.r, ${row('red')}), curve(c.g, ${row('green')}), curve(c.b, ${row('blue')})), 0.0, 1.0);

  vec3 hsv = rgbHsv(c);
  float hue = fract(hsv.x + curve(hsv.x, ${row('hueHue')}) - 0.5);
  float stronger = 8.0 * curve(hsv.x, ${row('hueSat')}) * curve(luma, ${row('lumaSat')}) * curve(hsv.y, ${row('satSat')});
  c = hsvRgb(vec3(hue, clamp(hsv.y * stronger * saturation, 0.0, 1.0), hsv.z));
  c += curve(hsv.x, ${row('hueLuma')}) + curve(hsv.y, ${row('satLuma')}) - 1.0;
  return mix(given, clamp(c, 0.0, 1.0), gradeMix);
}
`;

/**
 * Gives the program in use the inputs of `gradeShaderChunk`; to be called when the grade changes. The curves go into the
 * texture that is bound to the active unit.
 */
export function setGradeInputs(gl: WebGL2RenderingContext, program: WebGLProgram, grade: ColorGrade | undefined): void {
  const input = (name: string): WebGLUniformLocation | null => gl.getUniformLocation(program, name);
  const isActive = isColorGradeActive(grade);
  gl.uniform1f(input('gradeOn'), isActive ? 1 : 0);
  if (!isActive) return;
  gl.uniform1f(input('gradeMix'), grade.strength);
  for (const name of ['exposure', 'contrast', 'pivot', 'saturation'] as const) gl.uniform1f(input(name), grade[name]);
  gl.uniform2f(input('balance'), grade.temperature, grade.tint);
  for (const name of ['lift', 'gamma', 'gain', 'offset'] as const) {
    gl.uniform4f(input(name), ...grade.wheels[name].rgb, grade.wheels[name].master);
  }
  gl.uniform1i(input('gradeCurves'), gl.getParameter(gl.ACTIVE_TEXTURE) - gl.TEXTURE0);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
  const rows = gradeCurveKeys.length;
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.R32F, CURVE_COLUMNS, rows, 0, gl.RED, gl.FLOAT, bakeGradeCurves(grade));
}
