/** Which series of one study answers to a series of another. */

import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { auxiliarySeries } from '../../../dicom/recognising/mainSeries.ts';
import { planeOfSeries, seriesRole } from '../../../dicom/recognising/seriesRole.ts';
import { studyOf } from '../../display/openStudies.ts';
import { descWords, sharedWords } from '../layouts/roleScore.ts';

/** A planning stack of one plane is no longer. */
const SHORT_STACK = 6;
const FEW_IMAGES = 5;
/** Scanners write these words among the image's type. */
const TYPE_WORDS = ['T1', 'T2', 'DIXON', 'ADC', 'DIFFUSION'];

/** Some exports leave no name and no mark on a localizer, only its short stacks in several planes under one UID. */
function isBareLocalizer(series: SeriesRecord): boolean {
  const [first] = series.images;
  const plane = planeOfSeries(series);
  if (!first?.seriesUid || !plane || first.seriesDesc || first.protocolName) return false;
  const isPart = ({ number, images }: SeriesRecord) =>
    number === series.number && images.length <= SHORT_STACK && images[0]?.seriesUid === first.seriesUid;
  const others = studyOf(series)?.series.filter((other) => other !== series && isPart(other)) ?? [];
  return isPart(series) && others.some((other) => ![plane, ''].includes(planeOfSeries(other)));
}

export const compareLocalizer = (series: SeriesRecord): boolean =>
  !!series.localizer || !!series.localizerParts || isBareLocalizer(series);

function kindOf(series: SeriesRecord): string | undefined {
  const words = series.images[0]?.imageType?.split('\\') ?? [];
  return seriesRole(series).kind || words.find((word) => TYPE_WORDS.includes(word));
}

const modalityOf = ({ images }: SeriesRecord) => images[0]?.modality;

/** A page of a report, say, is not compared with pictures, unless the study has nothing else. */
function poolOf({ series }: StudyRecord, wanted: SeriesRecord): SeriesRecord[] {
  const sameModality = series.filter((one) => modalityOf(one) === modalityOf(wanted));
  const all = sameModality.length ? sameModality : series;
  const localizer = compareLocalizer(wanted);
  const alike = all.filter((one) => compareLocalizer(one) === localizer && !auxiliarySeries(one));
  if (alike.length) return alike;
  const images = localizer ? [] : all.filter((one) => !compareLocalizer(one));
  return images.length ? images : all;
}

export function matchSeries(series: SeriesRecord, study: StudyRecord): SeriesRecord | undefined {
  const plane = planeOfSeries(series);
  const words = descWords(series);
  const kind = kindOf(series);
  const score = (one: SeriesRecord): number => {
    const named = descWords(one);
    const other = kindOf(one);
    return (
      (plane && plane === planeOfSeries(one) ? 3 : 0) +
      5 * sharedWords(words, named) +
      (!series.bGroup === !one.bGroup ? 1 : 0) +
      (!series.phases === !one.phases ? 1 : 0) +
      (kind && other ? (kind === other ? 3 : -3) : 0) -
      (one.images.length <= FEW_IMAGES && !named.size ? 4 : 0)
    );
  };
  const scored = poolOf(study, series).map((one) => ({ one, points: score(one) }));
  return scored.reduce<(typeof scored)[number] | undefined>(
    (best, next) => (best && best.points >= next.points ? best : next),
    undefined,
  )?.one;
}
