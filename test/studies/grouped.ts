/** Made studies as the viewer lists them. */
import { expect } from 'vitest';
import type { ImageRecord } from '../../src/base/records/images.ts';
import type { SeriesRecord } from '../../src/base/records/series.ts';
import { groupImages } from '../../src/dicom/grouping/groupImages.ts';
import { readStudy } from './images.ts';
import type { SeriesDescription } from './study.ts';

/**
 * The series of a study with the UID "1". Its files arrive in several orders, and each must give the same: saved
 * work is found by it. `folder` is where the files lie.
 */
export async function grouped(series: SeriesDescription[], folder = ''): Promise<SeriesRecord[]> {
  const images = await readStudy({ uid: '1', series: series.map((given) => ({ rows: 2, cols: 2, ...given })) });
  for (const image of images) image.filePath = folder + image.filePath;
  const [study] = groupImages(images);
  for (const seed of [1, 2, 3])
    expect(told(groupImages(shuffled(images, seed))[0]!.series)).toEqual(told(study!.series));
  return study!.series;
}

function shuffled(images: ImageRecord[], seed: number): ImageRecord[] {
  let state = seed;
  const keys = new Map(
    images.map((image) => {
      state = (state * 48_271) % 2_147_483_647;
      return [image, state];
    }),
  );
  return images.toSorted((a, b) => keys.get(a)! - keys.get(b)!);
}

const LINKS = ['phases', 'bGroup', 'echoGroup', 'repeatGroup', 'planBlocks'] as const;

/** Such as "1.1#0.2 T2 · b=1000: 20, bGroup 3/3". */
export function told(series: SeriesRecord[]): string[] {
  return series.map((record) => {
    const links = LINKS.flatMap((link) => {
      const group = record[link];
      return group ? `${link} ${group.indexOf(record) + 1}/${group.length}` : [];
    });
    return [`${record.uid} ${record.desc}: ${record.images.length}`, ...links].join(', ');
  });
}
