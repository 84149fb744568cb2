/** Draws one frame off screen, strip by strip, and copies it onto the canvas when it is whole. */
import { yieldToPage } from '../../../base/yielding.ts';
import type { ColourTable } from '../../../dicom/painting/colourTables.ts';
import { type FramePlan, textureFromWorld } from '../scene/framePlan.ts';
import { type RenderMode, type Windows, widthOf } from '../scene/levels.ts';
import type { LungDisplay } from '../scene/lungTexture.ts';
import type { SampledVolume } from '../scene/sampledVolume.ts';
import { afterGpu } from './fence.ts';
import { buildProgram } from './program.ts';
import { FRAGMENT_SHADER, MODE_NUMBERS, VERTEX_SHADER } from './shaders.ts';
import { Textures, UNITS } from './textures.ts';

const GLOSS = 0.45;

/** How the volume is shown. */
export interface Appearance {
  mode: RenderMode;
  win: Windows;
  preset: string;
  /** A factor on the preset's opacity. */
  opacity: number;
  gloss: boolean;
  /** Of MIP and MinIP. */
  clut: ColourTable;
  lungSide: LungDisplay;
}

interface Target {
  frame: WebGLFramebuffer;
  colour: WebGLRenderbuffer;
  width: number;
  height: number;
}

/** Lives as long as the objects of its context: after a lost context a new one is made. */
export class RayCaster {
  readonly textures: Textures;
  private readonly program: WebGLProgram;
  private readonly locations = new Map<string, WebGLUniformLocation | null>();
  private readonly targets = new Map<'move' | 'still', Target>();

  constructor(
    private readonly gl: WebGL2RenderingContext,
    /** There is no graphics card behind the context. */
    readonly software: boolean,
  ) {
    this.program = buildProgram(gl, VERTEX_SHADER, FRAGMENT_SHADER);
    this.textures = new Textures(gl);
    gl.useProgram(this.program);
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, Float32Array.of(-1, -1, 1, -1, -1, 1, 1, 1), gl.STATIC_DRAW);
    gl.enableVertexAttribArray(0);
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  }

  /** False when the frame was given up before it reached the canvas. */
  async draw(plan: FramePlan, appearance: Appearance, stillWanted: () => boolean): Promise<boolean> {
    const { gl, textures } = this;
    const isGivenUp = () => !stillWanted() || !textures.ready || gl.isContextLost();
    // Without a card the page's frame ends by reading the picture before back, which would wait behind the first strip.
    if (this.software) await yieldToPage();
    if (isGivenUp()) return false;
    const { strips } = plan;
    const target = this.target(plan.moving ? 'move' : 'still', plan.map.cw, plan.map.ch);
    const rowOf = (strip: number) => Math.floor((target.height * strip) / strips);
    this.setInputs(textures.volume!, plan, appearance);
    for (let strip = 0; strip < strips; strip++) {
      gl.bindFramebuffer(gl.FRAMEBUFFER, target.frame);
      gl.viewport(0, 0, target.width, target.height);
      gl.enable(gl.SCISSOR_TEST);
      gl.scissor(0, rowOf(strip), target.width, rowOf(strip + 1) - rowOf(strip));
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      gl.disable(gl.SCISSOR_TEST);
      // Without a card the page reads the canvas back to show it, and would stand still until the rays are cast.
      if (strip + 1 < strips || this.software) await afterGpu(gl);
      if (isGivenUp()) return false;
    }
    this.present(target, plan.canvas);
    return true;
  }

  /** Frees the video memory, and blanks the canvas: it must not show this patient when it opens for the next. */
  release(): void {
    this.textures.releaseVolume();
    for (const target of this.targets.values()) this.deleteTarget(target);
    this.targets.clear();
    Object.assign(this.gl.canvas, { width: 1, height: 1 });
  }

  private present({ frame, width, height }: Target, size: FramePlan['canvas']): void {
    const { gl } = this;
    // Only now, since a new size blanks the canvas.
    if (gl.canvas.width !== size.width || gl.canvas.height !== size.height) Object.assign(gl.canvas, size);
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, frame);
    gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, null);
    const filter = width === size.width ? gl.NEAREST : gl.LINEAR;
    gl.blitFramebuffer(0, 0, width, height, 0, 0, size.width, size.height, gl.COLOR_BUFFER_BIT, filter);
  }

  private setInputs(vol: SampledVolume, { map, step }: FramePlan, appearance: Appearance): void {
    const { gl, textures } = this;
    const { mode, clut } = appearance;
    const { lungs } = textures;
    textures.setColours(appearance.preset, clut);
    const integers = {
      ...UNITS,
      // Every sampler needs a complete texture, also one that is not read.
      uLungs: lungs ? UNITS.uLungs : UNITS.uVol,
      uBody: textures.hasBody ? UNITS.uBody : UNITS.uVol,
      uHasBody: Number(textures.hasBody),
      uMode: MODE_NUMBERS[mode],
      uColor: Number(mode !== 'vr' && clut !== 'gray'),
      uLungSide: lungs ? appearance.lungSide : 0,
      uLungSplit: Number(!!lungs?.separate),
    };
    const win = appearance.win[mode];
    const floats = {
      uStep: step,
      uOpacity: appearance.opacity,
      uGloss: appearance.gloss ? GLOSS : 0,
      uFaintest: win[0] + textures.clearBelow * widthOf(win),
    };
    const pairs = { uHalf: [map.halfW, map.halfH], uWin: win };
    const triples = {
      uEye: map.eye,
      uRight: map.right,
      uUp: map.up,
      uFwd: map.fwd,
      uTexel: [1 / vol.W, 1 / vol.H, 1 / vol.D],
      uLungTexel: lungs ? [1 / lungs.width, 1 / lungs.height, 1 / lungs.depth] : [0, 0, 0],
    };
    for (const [name, value] of Object.entries(integers)) gl.uniform1i(this.locate(name), value);
    for (const [name, value] of Object.entries(floats)) gl.uniform1f(this.locate(name), value);
    for (const [name, value] of Object.entries(pairs)) gl.uniform2fv(this.locate(name), [...value]);
    for (const [name, value] of Object.entries(triples)) gl.uniform3fv(this.locate(name), [...value]);
    gl.uniformMatrix4fv(this.locate('uTexFromWorld'), false, textureFromWorld(vol));
  }

  private locate(name: string): WebGLUniformLocation | null {
    if (!this.locations.has(name)) this.locations.set(name, this.gl.getUniformLocation(this.program, name));
    return this.locations.get(name)!;
  }

  private target(kind: 'move' | 'still', width: number, height: number): Target {
    const { gl } = this;
    const old = this.targets.get(kind);
    if (old?.width === width && old.height === height) return old;
    if (old) this.deleteTarget(old);
    const target = { frame: gl.createFramebuffer(), colour: gl.createRenderbuffer(), width, height };
    gl.bindRenderbuffer(gl.RENDERBUFFER, target.colour);
    gl.renderbufferStorage(gl.RENDERBUFFER, gl.RGBA8, width, height);
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.frame);
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.RENDERBUFFER, target.colour);
    this.targets.set(kind, target);
    return target;
  }

  private deleteTarget({ frame, colour }: Target): void {
    this.gl.deleteFramebuffer(frame);
    this.gl.deleteRenderbuffer(colour);
  }
}
