/**
 * A run of slices as a video. Each frame is handed to the encoder with its own time, so a slow computer or a hidden
 * window neither drops frames nor changes the speed.
 */
import { BufferTarget, CanvasSource, canEncodeVideo, Mp4OutputFormat, Output, WebMOutputFormat } from 'mediabunny';
import { newPicture } from './encode.ts';
import { type RenderOptions, renderSlice } from './renderSlice.ts';
import type { RenderSource } from './snapshot.ts';
import { fitVideo, type SliceRange } from './videoFrames.ts';

const BIT_RATE = 12_000_000;

export type VideoKind = 'mp4' | 'webm';
export type FrameReport = (text: string, done: number, total: number) => void;

/** H.264 plays in every chat and presentation, but not every browser can write it. */
export const videoKind = async (): Promise<VideoKind> => ((await canEncodeVideo('avc')) ? 'mp4' : 'webm');

export async function recordVideo(
  source: RenderSource,
  options: RenderOptions,
  fps: number,
  report: FrameReport,
  [first, last]: SliceRange = [0, source.stack.count - 1],
): Promise<{ bytes: Uint8Array; ext: VideoKind }> {
  const frameAt = async (index: number) => {
    const frame = await renderSlice(source, index, options);
    if (!frame) throw new Error('Не удалось построить кадр видео');
    return frame;
  };
  const ext = await videoKind();
  let frame = await frameAt(first);
  const surface = newPicture(...fitVideo(frame.width, frame.height));
  const track = new CanvasSource(surface.canvas, { codec: ext === 'mp4' ? 'avc' : 'vp9', bitrate: BIT_RATE });
  const format = ext === 'mp4' ? new Mp4OutputFormat({ fastStart: 'in-memory' }) : new WebMOutputFormat();
  const output = new Output({ format, target: new BufferTarget() });
  output.addVideoTrack(track, { frameRate: fps });
  try {
    await output.start();
    const count = last - first + 1;
    for (let i = 0; i < count; i++) {
      report(`Запись кадра ${i + 1} из ${count}…`, i, count);
      if (i) frame = await frameAt(first + i);
      drawFitted(surface, frame);
      await track.add(i / fps, 1 / fps);
    }
    await output.finalize();
  } catch (error) {
    await output.cancel();
    throw error;
  }
  return { bytes: new Uint8Array(output.target.buffer!), ext };
}

/** Slices of one series may differ in size. */
function drawFitted(surface: CanvasRenderingContext2D, frame: HTMLCanvasElement): void {
  const { width, height } = surface.canvas;
  const k = Math.min(width / frame.width, height / frame.height);
  const [w, h] = [frame.width * k, frame.height * k];
  surface.fillRect(0, 0, width, height);
  surface.imageSmoothingQuality = 'high';
  surface.drawImage(frame, (width - w) / 2, (height - h) / 2, w, h);
}
