import { sameContent } from '../../../shared/keep.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { type BackgroundRemovalSettings, readBackgroundRemoval } from '../model/background-removal.ts';
import type { ColorGrade } from '../model/color-grade.ts';
import type { Cube } from '../model/lut.ts';
import type { PersonMask } from '../model/person-mask.ts';
import { hexToUnitRgb } from '../model/rgb.ts';
import type { Treatment } from '../model/treatment.ts';
import { fragmentShader, keyModes, vertexShader } from './capture-shader.ts';
import { setGradeInputs } from './grade-shader.ts';

const units = { video: 0, cube: 1, person: 2, gradeCurves: 3 } as const;

/**
 * Treats pictures on the graphics processor. One serves a whole thread: every setting is an input of its one program,
 * so no slider links a shader, and no camera takes a graphics context of its own.
 */
export class CaptureRenderer {
  readonly #canvas = new OffscreenCanvas(1, 1);
  readonly #gl: WebGL2RenderingContext;
  readonly #program: WebGLProgram;
  readonly #cubes = new Map<Float32Array, WebGLTexture>();
  #grade: ColorGrade | undefined;

  constructor() {
    const gl = this.#canvas.getContext('webgl2', { antialias: false, depth: false });
    if (!gl) throw new Refusal('LUT requires WebGL 2; original video retained');
    this.#gl = gl;
    this.#program = link(gl);
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
    for (const [name, unit] of Object.entries(units)) {
      gl.uniform1i(this.#input(name), unit);
      if (name !== 'cube') this.#newTexture(unit, gl.TEXTURE_2D, gl.LINEAR);
    }
  }

  /** A graphics driver that starts anew takes every context along. */
  get isLost(): boolean {
    return this.#gl.isContextLost();
  }

  /** Fails with a sentence for the operator. Without a mask, a picture that waits for its cut-out stays whole. */
  render(source: ImageBitmap | OffscreenCanvas, { cube, grade, removal }: Treatment, mask?: PersonMask): ImageBitmap {
    const gl = this.#gl;
    const { width, height } = source;
    if (this.#canvas.width !== width || this.#canvas.height !== height) Object.assign(this.#canvas, { width, height });
    gl.viewport(0, 0, width, height);
    this.#setCube(cube);
    this.#setGrade(grade);
    this.#setKey(readBackgroundRemoval(removal), mask);
    gl.activeTexture(gl.TEXTURE0 + units.video);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
    try {
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source);
    } finally {
      gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
    }
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    this.#check('LUT GPU processing failed');
    return this.#canvas.transferToImageBitmap();
  }

  /** A table stays on the graphics processor until this is called. */
  forget(table: Float32Array): void {
    this.#gl.deleteTexture(this.#cubes.get(table) ?? null);
    this.#cubes.delete(table);
  }

  #setCube(cube: Cube | undefined): void {
    const gl = this.#gl;
    gl.uniform1f(this.#input('amount'), cube?.strength ?? 0);
    if (!cube) return;
    gl.activeTexture(gl.TEXTURE0 + units.cube);
    gl.bindTexture(gl.TEXTURE_3D, this.#cubes.get(cube.table) ?? this.#upload(cube));
    gl.uniform1f(this.#input('size'), cube.size);
    gl.uniform3f(this.#input('dmin'), ...cube.domainMin);
    gl.uniform3f(this.#input('dmax'), ...cube.domainMax);
  }

  #upload({ size, table }: Cube): WebGLTexture {
    const gl = this.#gl;
    const fits = this.isLost || size <= gl.getParameter(gl.MAX_3D_TEXTURE_SIZE);
    refuseUnless(fits, 'This GPU cannot fit the selected LUT; original video retained');
    const texture = this.#newTexture(units.cube, gl.TEXTURE_3D, gl.NEAREST);
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RGB32F, size, size, size, 0, gl.RGB, gl.FLOAT, table);
    this.#check('LUT texture upload failed; original video retained');
    this.#cubes.set(table, texture);
    return texture;
  }

  #setGrade(grade: ColorGrade | undefined): void {
    if (sameContent(grade, this.#grade)) return;
    this.#grade = grade;
    this.#gl.activeTexture(this.#gl.TEXTURE0 + units.gradeCurves);
    setGradeInputs(this.#gl, this.#program, grade);
  }

  #setKey({ mode, color, tolerance, softness, spill, threshold }: BackgroundRemovalSettings, mask?: PersonMask): void {
    const gl = this.#gl;
    const inputs = {
      keyMode: keyModes[mode],
      similarity: tolerance,
      feather: softness,
      spill,
      subjectThreshold: threshold,
      hasMask: mask ? 1 : 0,
    };
    for (const [name, value] of Object.entries(inputs)) gl.uniform1f(this.#input(name), value);
    gl.uniform3f(this.#input('keyColor'), ...hexToUnitRgb(color));
    if (!mask) return;
    gl.activeTexture(gl.TEXTURE0 + units.person);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.R8, mask.width, mask.height, 0, gl.RED, gl.UNSIGNED_BYTE, mask.bytes);
  }

  #newTexture(unit: number, target: GLenum, filter: GLenum): WebGLTexture {
    const gl = this.#gl;
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(target, texture);
    for (const way of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(target, way, filter);
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(target, side, gl.CLAMP_TO_EDGE);
    return texture;
  }

  #input(name: string): WebGLUniformLocation | null {
    return this.#gl.getUniformLocation(this.#program, name);
  }

  #check(sentence: string): void {
    const error = this.#gl.getError();
    refuseUnless(!this.isLost, 'LUT GPU context lost');
    refuseUnless(error === this.#gl.NO_ERROR, sentence);
  }
}

function link(gl: WebGL2RenderingContext): WebGLProgram {
  const program = gl.createProgram();
  for (const [type, text] of [
    [gl.VERTEX_SHADER, vertexShader],
    [gl.FRAGMENT_SHADER, fragmentShader],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) throw new Refusal('LUT shader unavailable');
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    refuseUnless(gl.getShaderParameter(shader, gl.COMPILE_STATUS), 'LUT shader unavailable');
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  refuseUnless(gl.getProgramParameter(program, gl.LINK_STATUS), 'LUT shader linking failed');
  // biome-ignore lint/correctness/useHookAtTopLevel: the name is WebGL’s, not React’s
  gl.useProgram(program);
  return program;
}

let renderer: CaptureRenderer | undefined;

/** This thread's own, made when it is first needed. */
export function captureRenderer(): CaptureRenderer {
  if (!renderer || renderer.isLost) renderer = new CaptureRenderer();
  return renderer;
}
