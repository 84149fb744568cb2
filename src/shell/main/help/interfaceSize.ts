import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeWhole } from '../files/wholeFile.ts';
import type { Program } from '../program.ts';

const isSize = (value: unknown): value is number => typeof value === 'number' && value >= 0.7 && value <= 1.6;

/** The zoom factor of all windows. Pages ask for it and set it with one request; gives the size in force. */
export function createInterfaceSize({ platform, bridge, log }: Program): () => number {
  const file = join(platform.paths.userData, 'ui.json');
  let size = readSize(file);

  bridge.handle('settings.zoom', (_source, wanted) => {
    if (!isSize(wanted)) return size;
    size = wanted;
    for (const window of platform.windows()) window.setZoom(size);
    writeWhole(file, JSON.stringify({ zoom: size })).catch((error) => log.record('interface size', String(error)));
    return size;
  });
  return () => size;
}

function readSize(file: string): number {
  try {
    const { zoom } = JSON.parse(readFileSync(file, 'utf8'));
    return isSize(zoom) ? zoom : 1;
  } catch {
    return 1;
  }
}
