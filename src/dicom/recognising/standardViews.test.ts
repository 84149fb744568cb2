/*
 * Checks how standard views are picked out of a study: a front and side radiograph, and a set of
 * four mammograms. The images are built from header tags and grouped into minimal studies. The
 * expected results fix the order of the views and the cases in which a missing, doubled or
 * unsuitable image means no result at all.
 */
import { expect, test } from 'vitest';
import type { DataSet } from '../../../test/studies/elements.ts';
import { readImage } from '../../../test/studies/images.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { mammoViews, xrayPair } from './standardViews.ts';

/**
 * Each argument becomes one series, with its position as the UID. The cast hides that all other
 * fields are absent.
 */
const study = (...series: ImageRecord[][]) =>
  ({ series: series.map((images, i) => ({ uid: String(i), images })) }) as StudyRecord;

/**
 * The extra tags are spread last, so they replace the defaults, even with undefined.
 */
const chest = (ViewPosition: string, tags: DataSet = {}) =>
  readImage({ modality: 'DX', tags: { BodyPartExamined: 'CHEST', Laterality: 'L', ViewPosition, ...tags } });

test('a front and a side view of one part of the body are a pair, in one series or in two', async () => {
  const [side, front] = [await chest('LL'), await chest('PA')];
  for (const made of [study([side], [front]), study([side, front])]) {
    // In both layouts the side view comes first in this list and the front view second, so the
    // expected pair shows that the front leads whatever the stored order.
    const places = made.series.flatMap((series) => series.images.map((img, index) => ({ series, img, index })));
    expect(xrayPair(made)).toEqual([places[1], places[0]]);
  }
  // A chest has no side.
  const plain = await Promise.all(['LL', 'PA'].map((view) => chest(view, { Laterality: undefined })));
  expect(xrayPair(study(plain))?.map(({ index }) => index)).toEqual([1, 0]);
  // Two candidates for the front view leave the choice open, so no pair is made.
  expect(xrayPair(study([side, front], [front]))).toBeUndefined();
  expect(xrayPair(study([front], [front]))).toBeUndefined();
  const scout = study([side], [front]);
  scout.series[0]!.localizer = true;
  expect(xrayPair(scout)).toBeUndefined();
  const others: DataSet[] = [
    { BodyPartExamined: 'ABDOMEN' },
    { Laterality: 'R' },
    { ImageLaterality: 'R' },
    { PresentationIntentType: 'FOR PROCESSING' },
    { NumberOfFrames: 2 },
  ];
  // Only the front view gets the changed tag, so each one alone must be enough to prevent the
  // pair.
  for (const tags of others) expect(xrayPair(study([side], [await chest('PA', tags)]))).toBeUndefined();
});

test('the four mammography views come in their order, whatever else the study holds', async () => {
  const breast = (view: string, side: string, tags: DataSet = {}) =>
    readImage({
      modality: 'MG',
      tags: {
        ViewCodeSequence: [{ CodingSchemeDesignator: 'SCT', CodeValue: view }],
        ImageLaterality: side,
        ImageType: 'ORIGINAL\\PRIMARY',
        ...tags,
      },
    });
  const [cc, mlo] = ['399162004', '399368009'];
  const views = [await breast(mlo, 'L'), await breast(mlo, 'R'), await breast(cc, 'L'), await breast(cc, 'R')];
  const partial = await breast(cc, 'R', { PartialView: 'YES' });
  // The partial view takes index 0 of the first series, which moves the two mlo views to 1 and 2.
  // The expected order is cc right, cc left, mlo right, mlo left.
  const whole = study([partial, ...views.slice(0, 2)], views.slice(2));
  const [first, second] = whole.series as [SeriesRecord, SeriesRecord];
  expect(mammoViews(whole)).toEqual([
    { series: second, index: 1 },
    { series: second, index: 0 },
    { series: first, index: 2 },
    { series: first, index: 1 },
  ]);
  expect(mammoViews(study(views.slice(1)))).toBeUndefined();
  // A second complete cc view of the right side spoils the set, whereas the partial one above was
  // passed over.
  expect(mammoViews(study(views, [await breast(cc, 'R')]))).toBeUndefined();
});
