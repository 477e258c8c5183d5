import { parseHexColor, type Rgb } from '../../../shared/hex-color.ts';
import type { PatternStyle, ProceduralParams } from '../model/procedural.ts';
import { everyPattern, patternOf, plainInputs, proceduralFragmentShader, vertexShader } from './shader-text.ts';

/** One frame of a moving background. */
export type ShaderFrame = {
  readonly style: number;
  readonly params: ProceduralParams;
  /** Seconds that have passed for the pattern; its speed is in them. */
  readonly time: number;
  readonly width: number;
  readonly height: number;
};

const fallback: Rgb = [112, 167, 255];

export function hexToUnitColor(hex: string): readonly [number, number, number] {
  const [red, green, blue] = (hex.startsWith('#') ? parseHexColor(hex) : undefined) ?? fallback;
  return [red / 255, green / 255, blue / 255];
}

export function compileShader(gl: WebGL2RenderingContext, type: number, source: string): WebGLShader | undefined {
  const shader = gl.createShader(type);
  if (!shader) return undefined;
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader;
  gl.deleteShader(shader);
  return undefined;
}

const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/** Where every program has the corners of the picture. */
const PLACE = 0;

/** What draws one pattern. */
class PatternProgram {
  readonly #gl: WebGL2RenderingContext;
  readonly #program: WebGLProgram;
  readonly #places = new Map<string, WebGLUniformLocation | null>();

  private constructor(gl: WebGL2RenderingContext, program: WebGLProgram) {
    this.#gl = gl;
    this.#program = program;
  }

  /** Nothing where the computer can't build it. */
  static build(gl: WebGL2RenderingContext, vertex: WebGLShader, style: PatternStyle): PatternProgram | undefined {
    const fragment = compileShader(gl, gl.FRAGMENT_SHADER, proceduralFragmentShader(style));
    if (!fragment) return undefined;
    const program = gl.createProgram();
    gl.attachShader(program, vertex);
    gl.attachShader(program, fragment);
    gl.bindAttribLocation(program, PLACE, 'place');
    gl.linkProgram(program);
    gl.deleteShader(fragment);
    return gl.getProgramParameter(program, gl.LINK_STATUS) ? new PatternProgram(gl, program) : undefined;
  }

  draw({ params, time, width, height }: Omit<ShaderFrame, 'style'>, bottom: number): void {
    const gl = this.#gl;
    // biome-ignore lint/correctness/useHookAtTopLevel: the name is WebGL’s, not React’s
    gl.useProgram(this.#program);
    gl.viewport(0, bottom, width, height);
    gl.uniform2f(this.#place('corner'), 0, bottom);
    gl.uniform2f(this.#place('size'), width, height);
    gl.uniform1f(this.#place('time'), time);
    gl.uniform1f(this.#place('direction'), radians(params.direction));
    gl.uniform1f(this.#place('rotation'), radians(params.rotation));
    for (const name of plainInputs) gl.uniform1f(this.#place(name), params[name]);
    for (const name of ['color1', 'color2', 'color3'] as const) {
      gl.uniform3f(this.#place(name), ...hexToUnitColor(params[name]));
    }
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  }

  #place(name: string): WebGLUniformLocation | null {
    const known = this.#places.get(name);
    if (known !== undefined) return known;
    const place = this.#gl.getUniformLocation(this.#program, name);
    this.#places.set(name, place);
    return place;
  }
}

/** Draws every moving background in one graphics context. */
export class ShaderRenderer {
  readonly canvas: OffscreenCanvas;
  readonly #gl: WebGL2RenderingContext;
  readonly #vertex: WebGLShader;
  readonly #programs = new Map<PatternStyle, PatternProgram>();

  private constructor(canvas: OffscreenCanvas, gl: WebGL2RenderingContext, vertex: WebGLShader) {
    this.canvas = canvas;
    this.#gl = gl;
    this.#vertex = vertex;
  }

  /** Nothing where the computer has no such context. */
  static open(): ShaderRenderer | undefined {
    const canvas = new OffscreenCanvas(2, 2);
    const gl = canvas.getContext('webgl2', {
      alpha: false,
      antialias: false,
      depth: false,
      stencil: false,
      premultipliedAlpha: false,
      powerPreference: 'high-performance',
    });
    const vertex = gl && compileShader(gl, gl.VERTEX_SHADER, vertexShader);
    if (!gl || !vertex) return undefined;
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
    gl.enableVertexAttribArray(PLACE);
    gl.vertexAttribPointer(PLACE, 2, gl.FLOAT, false, 0, 0);
    return new ShaderRenderer(canvas, gl, vertex);
  }

  get isLost(): boolean {
    return this.#gl.isContextLost();
  }

  /** A pattern that would have to be built first. */
  get unprepared(): PatternStyle | undefined {
    return everyPattern.find((style) => !this.#programs.has(style));
  }

  /** Builds what a frame's pattern is drawn with, unless it is there. Fails where the computer can't. */
  prepare({ style, params }: Pick<ShaderFrame, 'style' | 'params'>): boolean {
    const pattern = patternOf(style);
    if (this.#programs.has(pattern)) return true;
    const program = PatternProgram.build(this.#gl, this.#vertex, pattern);
    if (!program) return false;
    this.#programs.set(pattern, program);
    // Without a graphics processor most of the work is put off to the first pixel.
    program.draw({ params, time: 0, width: 1, height: 1 }, 0);
    this.#gl.readPixels(0, 0, 1, 1, this.#gl.RGBA, this.#gl.UNSIGNED_BYTE, new Uint8Array(4));
    return true;
  }

  /** Draws the frames below one another. */
  draw(frames: readonly ShaderFrame[]): void {
    const width = Math.max(...frames.map((frame) => frame.width));
    const height = frames.reduce((sum, frame) => sum + frame.height, 0);
    if (this.canvas.width !== width) this.canvas.width = width;
    if (this.canvas.height !== height) this.canvas.height = height;
    // The graphics processor counts from the lower edge.
    let above = height;
    for (const frame of frames) {
      above -= frame.height;
      if (this.prepare(frame)) this.#programs.get(patternOf(frame.style))?.draw(frame, above);
    }
  }
}
