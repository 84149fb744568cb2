import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { adcUnits } from '../header/adc.ts';
import { dropNamedMaps } from '../header/diffusionMaps.ts';
import { studyKey } from '../recognising/samePatient.ts';
import { joinCardiacPhases } from './cardiacPhases.ts';
import { groupBy } from './lists.ts';
import { combineLocalizers } from './localizers.ts';
import { joinNamedPhases } from './namedPhases.ts';
import { byInstance, inFixedOrder } from './order.ts';
import { joinPhaseSeries, nameSubtractions } from './phaseSeries.ts';
import { fillPlainDiffusion } from './plainDiffusion.ts';
import { joinSavedSubtractions } from './savedSubtractions.ts';
import { splitSeries } from './splitSeries.ts';
import { storedSeries } from './storedSeries.ts';

/** What the study's images tell of it, read from one of them. */
export const studyFields = (image: ImageRecord): Omit<StudyRecord, 'series'> => ({
  uid: image.studyUid,
  patientName: image.patientName,
  patientId: image.patientId,
  birth: image.patientBirth,
  sex: image.patientSex,
  accession: image.accession,
  date: image.studyDate,
  time: image.studyTime,
  desc: image.studyDesc,
});

/**
 * The studies that a list of images makes, in the order of the list. Reads headers only. Every call makes new
 * records around the same images.
 */
export function groupImages(images: readonly ImageRecord[]): StudyRecord[] {
  return [...groupBy(images, studyKey).values()].map((own) => ({
    ...studyFields(own[0]!),
    series: seriesOf(inFixedOrder(own)),
  }));
}

function seriesOf(images: ImageRecord[]): SeriesRecord[] {
  const stored = storedSeries(images);
  stored.forEach(dropNamedMaps);
  stored.forEach(adcUnits);
  stored.forEach(fillPlainDiffusion);
  nameSubtractions(stored);
  const series = combineLocalizers(stored).flatMap(splitSeries);
  // The images of a combined localizer stay in the order of its parts.
  for (const record of series) if (!record.localizerParts) record.images.sort(byInstance);
  joinSavedSubtractions(series);
  joinPhaseSeries(series);
  joinNamedPhases(series);
  joinCardiacPhases(series);
  for (const record of series) if (record.subtraction) for (const image of record.images) image.subtraction = true;
  return series;
}
