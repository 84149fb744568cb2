/** From the echoes of one slice, with their pixels in memory, to its maps. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { DerivedMapImage } from '../../derivedMaps/records.ts';
import type { SliceMaps } from '../core/dixonFit.ts';
import { dualEcho, fieldOf } from '../core/physics.ts';
import { sameGrid, teOf } from '../series/imageChecks.ts';
import type { Fitters } from './fitters.ts';
import { brightLevel, dixonImage } from './mapTable.ts';

/** For each slice of the first echo that all others have too, its image in each of them. */
export function echoRows([first, ...others]: readonly { images: ImageRecord[] }[]): ImageRecord[][] {
  return first!.images
    .map((image) => [image, ...others.flatMap(({ images }) => images.find((one) => sameGrid(one, image)) ?? [])])
    .filter((row) => row.length > others.length);
}

const isRead = (row: ImageRecord[]) => row.every(({ pixels }) => pixels?.length === row[0]!.rows * row[0]!.cols);

/** What is darker in the first echo is background. */
const thresholdOf = ({ pixels }: ImageRecord) => 0.06 * (brightLevel(pixels!) ?? NaN);

export async function fitRow(pool: Fitters, row: ImageRecord[], fatFree: boolean): Promise<SliceMaps | undefined> {
  if (!isRead(row)) return undefined;
  const first = row[0]!;
  // A view into a volume would take the whole volume along to the worker.
  const echoes = row.map(({ pixels }) => pixels!.slice());
  const options = { threshold: thresholdOf(first), fatFree };
  const result = await pool.fit(echoes, row.map(teOf), fieldOf(first), first.cols, first.rows, options);
  return 'refuse' in result ? undefined : result;
}

function signalTest({ pixels, padding = NaN, paddingLimit = padding, slope, intercept }: ImageRecord) {
  const ends = [padding, paddingLimit].map((stored) => Math.fround(stored * slope + intercept));
  const [from, to] = [Math.min(...ends), Math.max(...ends)];
  return (i: number) => pixels![i]! >= 0 && !(pixels![i]! >= from && pixels![i]! <= to);
}

/** Copies in which a pixel that is padding or negative in either echo has no value. */
function masked(row: ImageRecord[]): ImageRecord[] {
  const tests = row.map(signalTest);
  const counts = (i: number) => tests.every((test) => test(i));
  if (row[0]!.pixels!.every((_, i) => counts(i))) return row;
  return row.map((image) => ({
    ...image,
    // Without a file the cache neither drops these pixels nor reads the unmasked ones in their place.
    filePath: '',
    srcFile: image.filePath,
    shared: undefined,
    siblings: undefined,
    pixels: Float32Array.from(image.pixels!, (value, i) => (counts(i) ? value : NaN)),
  }));
}

export function fractionImage(row: ImageRecord[], byHand: boolean): DerivedMapImage | undefined {
  if (!isRead(row)) return undefined;
  const echoes = byHand ? masked(row) : row;
  const { fraction } = dualEcho(echoes[0]!.pixels!, echoes[1]!.pixels!, { threshold: thresholdOf(echoes[0]!) });
  return dixonImage('sff', fraction, echoes);
}
