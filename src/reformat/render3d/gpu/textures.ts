/** What the ray caster reads. Each texture stays bound to a unit of its own. */
import { latestOnly } from '../../../base/latestOnly.ts';
import { CLUTS, type ColourTable } from '../../../dicom/painting/colourTables.ts';
import type { BodyMask } from '../scene/bodyMask.ts';
import type { LungTexture } from '../scene/lungTexture.ts';
import { transferFunction } from '../scene/presets.ts';
import { reduceToBytes, type SampledVolume } from '../scene/sampledVolume.ts';
import { afterGpu } from './fence.ts';

export const UNITS = { uVol: 0, uTf: 1, uClut: 2, uLungs: 3, uBody: 4 } as const;
type Sampler = keyof typeof UNITS;

/** Sent at a time: a whole CT in one call would hold the page for a second. */
const SLAB_BYTES = 8_000_000;

const storageOf = ({ W, H, D, half }: SampledVolume) => [W, H, D, half].join();

export class Textures {
  /** The volume that is on the GPU or on its way there. */
  volume: SampledVolume | null = null;
  /** All of it has arrived. */
  ready = false;
  lungs: LungTexture | null = null;
  /** There is a mask of the body. */
  hasBody = false;
  /** What the mask was made for, also when no body was found. */
  bodyOf: unknown;
  /** The part of the window below which the transfer function is clear. */
  clearBelow = 0;
  /** Size and format of the volume's texture. An edit sends into the same one: clearing a new one stalls the page. */
  private storage = '';
  private preset = '';
  private clut = '';
  private readonly handles = new Map<Sampler, WebGLTexture>();
  private readonly uploads = latestOnly();

  constructor(private readonly gl: WebGL2RenderingContext) {
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
  }

  /** Takes the place of the volume before, and of an upload still under way. */
  async uploadVolume(vol: SampledVolume): Promise<void> {
    const { gl } = this;
    if (storageOf(vol) !== this.storage) this.releaseVolume();
    this.ready = false;
    const { W, H, D } = vol;
    const side: number | null = gl.getParameter(gl.MAX_3D_TEXTURE_SIZE);
    if (side && Math.max(W, H, D) > side)
      throw new Error(`объём ${W}×${H}×${D} больше, чем берёт видеокарта (${side})`);
    const latest = this.uploads.begin();
    const wanted = () => latest() && !gl.isContextLost();
    this.volume = vol;
    let fits = await this.send(vol, wanted);
    if (!fits && vol.half) {
      // no-i18n
      console.warn('3D: КТ в 8 битах — не хватило памяти видеокарты');
      await reduceToBytes(vol);
      fits = !wanted() || (await this.send(vol, wanted));
    }
    if (!wanted()) return;
    if (!fits) {
      this.releaseVolume();
      throw new Error('видеокарте не хватило памяти под объём');
    }
    this.ready = true;
  }

  /** False when the GPU ran out of memory. */
  private async send(vol: SampledVolume, wanted: () => boolean): Promise<boolean> {
    const { gl } = this;
    const { W, H, D, sample, half } = vol;
    if (storageOf(vol) !== this.storage) {
      this.create('uVol', gl.TEXTURE_3D);
      gl.texStorage3D(gl.TEXTURE_3D, 1, half ? gl.R16F : gl.R8, W, H, D);
      this.storage = storageOf(vol);
    }
    const type = half ? gl.HALF_FLOAT : gl.UNSIGNED_BYTE;
    const slab = Math.ceil(SLAB_BYTES / (W * H * sample.BYTES_PER_ELEMENT));
    for (let k = 0; k < D; k += slab) {
      gl.activeTexture(gl.TEXTURE0 + UNITS.uVol);
      gl.texSubImage3D(gl.TEXTURE_3D, 0, 0, 0, k, W, H, Math.min(slab, D - k), gl.RED, type, sample, k * W * H);
      await afterGpu(gl);
      if (!wanted()) return true;
      if (this.takeErrors().includes(gl.OUT_OF_MEMORY)) return false;
    }
    return true;
  }

  releaseVolume(): void {
    this.uploads.cancel();
    this.volume = null;
    this.ready = false;
    this.storage = '';
    this.delete('uVol');
    this.setBody(null, undefined);
  }

  /** Null deletes the texture. */
  setLungs(lungs: LungTexture | null): void {
    const { gl } = this;
    this.delete('uLungs');
    this.lungs = null;
    if (!lungs) return;
    const { width, height, depth, data } = lungs;
    this.takeErrors();
    this.create('uLungs', gl.TEXTURE_3D);
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RG8, width, height, depth, 0, gl.RG, gl.UNSIGNED_BYTE, data);
    if (this.takeErrors().length) throw new Error('Не удалось загрузить 3D-маску лёгких');
    this.lungs = lungs;
  }

  /** Null deletes the texture. */
  setBody(mask: BodyMask | null, made: unknown): void {
    const { gl } = this;
    this.delete('uBody');
    this.hasBody = !!mask;
    this.bodyOf = made;
    if (!mask) return;
    const { width, height, depth, data } = mask;
    this.create('uBody', gl.TEXTURE_3D);
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.R8, width, height, depth, 0, gl.RED, gl.UNSIGNED_BYTE, data);
  }

  /** Each is sent only when it differs from the one that the GPU has. */
  setColours(preset: string, clut: ColourTable): void {
    if (preset !== this.preset) {
      const texels = transferFunction(preset);
      this.sendRow('uTf', this.gl.RGBA, 4, texels);
      // Filtering spreads the first texel that shows back to the middle of the one before.
      const firstShown = texels.findIndex((value, i) => i % 4 === 3 && value > 0) >> 2;
      this.clearBelow = firstShown > 0 ? (firstShown - 0.5) / (texels.length / 4) : Number.MIN_SAFE_INTEGER;
    }
    if (clut !== this.clut) this.sendRow('uClut', this.gl.RGB, 3, CLUTS[clut]);
    this.preset = preset;
    this.clut = clut;
  }

  private sendRow(sampler: Sampler, format: number, channels: number, texels: Uint8Array): void {
    const { gl } = this;
    this.create(sampler, gl.TEXTURE_2D);
    gl.texImage2D(gl.TEXTURE_2D, 0, format, texels.length / channels, 1, 0, format, gl.UNSIGNED_BYTE, texels);
  }

  private create(sampler: Sampler, target: number): void {
    const { gl } = this;
    this.delete(sampler);
    const texture = gl.createTexture();
    this.handles.set(sampler, texture);
    gl.activeTexture(gl.TEXTURE0 + UNITS[sampler]);
    gl.bindTexture(target, texture);
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(target, filter, gl.LINEAR);
    for (const axis of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R])
      gl.texParameteri(target, axis, gl.CLAMP_TO_EDGE);
  }

  private delete(sampler: Sampler): void {
    this.gl.deleteTexture(this.handles.get(sampler) ?? null);
    this.handles.delete(sampler);
  }

  /** The context keeps one flag for each kind of error, and tells one at a time. */
  private takeErrors(): number[] {
    const errors: number[] = [];
    for (let error = this.gl.getError(); error && !errors.includes(error); error = this.gl.getError())
      errors.push(error);
    return errors;
  }
}
