import type { ImageRecord } from '../../../base/records/images.ts';
import { fixed } from '../../../kit/wording/numbers.ts';
import { statLines } from '../shapes/regions/regionText.ts';
import type { VoxelStats } from './voxelStats.ts';

/** Cubic centimetres with three digits that count. */
export const fmtVolume = (cm3: number): string => fixed(cm3, cm3 < 1 ? 3 : cm3 < 10 ? 2 : 1);

/** The lines of a flat region, where voxels were counted, above those about the size. */
export const withStats = (image: ImageRecord, stats: VoxelStats | null | undefined, size: string): string =>
  [...(stats?.n ? statLines(image, stats) : []), size].join('\n');
