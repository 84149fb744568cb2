/** Some GE scanners describe each image of their own subtraction as "(exam/series/image) - (exam/series/image)". */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { samePosition } from './compare.ts';
import { isSubtractionImage } from './inputs.ts';

/**
 * The first triple is the image subtracted from, the second its mask. "(12/5/40) - (12/5/8)"
 * yields image 40 minus image 8, both of series 5 in exam 12. The anchors refuse a description
 * with any further text.
 */
const REFERENCES = /^\((\d+)\/(\d+)\/(\d+)\)\s*-\s*\((\d+)\/(\d+)\/(\d+)\)$/;

interface Instance {
  phase: SeriesRecord;
  image: ImageRecord;
}

/** Nothing unless the phases are one stored series in which every image has a number of its own. */
function byInstanceNumber(phases: readonly SeriesRecord[], first: ImageRecord): Map<number, Instance> | undefined {
  const instances = new Map<number, Instance>();
  for (const phase of phases)
    for (const image of phase.images) {
      const { seriesUid, seriesNumber, instanceNumber } = image;
      if (seriesUid !== first.seriesUid || seriesNumber !== first.seriesNumber) return undefined;
      // A number of 0 is refused like a missing one, so looking up 0 in the finished map finds
      // nothing; referencesOf relies on that for its defaults.
      if (!instanceNumber || instances.has(instanceNumber)) return undefined;
      instances.set(instanceNumber, { phase, image });
    }
  return instances;
}

/**
 * Gives a list of one or none, so that flatMap drops images that are no subtraction or that refer
 * to another series.
 */
function referencesOf(result: ImageRecord, seriesNumber: number, instances: Map<number, Instance>) {
  const found = isSubtractionImage(result) && REFERENCES.exec(result.seriesDesc.trim());
  // Without a match the series stays undefined and fails the comparison below.
  const [, exam, series, image = 0, maskExam, maskSeries, maskImage = 0] = found ? found.map(Number) : [];
  if (series !== seriesNumber || maskSeries !== seriesNumber) return [];
  // A number that no phase holds stays in the list as undefined: referencedMask must see it as a
  // contradiction, not lose it.
  return [{ result, exams: [exam, maskExam], contrast: instances.get(image), mask: instances.get(maskImage) }];
}

/** The phase that the scanner subtracted, whole, from every other phase. Any contradiction gives none. */
export function referencedMask(phases: readonly SeriesRecord[], studySeries: readonly SeriesRecord[]) {
  const first = phases[0]?.images[0];
  if (!first || !/^GE(?: |$)/i.test(first.manufacturer) || !first.seriesUid || !first.studyUid) return undefined;
  const instances = byInstanceNumber(phases, first);
  const images = studySeries.flatMap((series) => series.images).filter(({ studyUid }) => studyUid === first.studyUid);
  // Descriptions name a series by number alone, so a second series with the same number in this
  // study would make them ambiguous.
  const numberTwice = images.some(
    (one) => one.seriesNumber === first.seriesNumber && one.seriesUid !== first.seriesUid,
  );
  if (!instances || numberTwice) return undefined;
  const references = images.flatMap((image) => referencesOf(image, first.seriesNumber, instances));
  const maskPhase = references[0]?.mask?.phase;
  // Both sides of all references must name one and the same exam. No references at all also end
  // here, since maskPhase is then undefined.
  if (!maskPhase || new Set(references.flatMap(({ exams }) => exams)).size > 1) return undefined;
  const agree = references.every(
    ({ result, contrast, mask }) =>
      contrast &&
      mask?.phase === maskPhase &&
      contrast.phase !== maskPhase &&
      samePosition(contrast.image, mask.image) &&
      samePosition(result, contrast.image),
  );
  const maskImages = new Set(references.map(({ mask }) => mask?.image));
  const postPhases = new Set(references.map(({ contrast }) => contrast?.phase));
  // With 6 phases of 40 images, the references must use 40 different mask images and reach 5 other
  // phases.
  const complete = maskImages.size === maskPhase.images.length && postPhases.size === phases.length - 1;
  return agree && complete ? maskPhase : undefined;
}
