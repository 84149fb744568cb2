import { readFile } from 'node:fs/promises';
import type { DataSet } from 'dicom-parser';
import type { DerivedSeriesRecord, DerivedSliceRecord } from '../../../base/records/derived.ts';
import { openDataSet } from '../../../dicom/file/dataSet.ts';
import { slice, sopOf } from '../../../dicom/main/writing/derived.ts';

export const NO_SOURCES = 'Исходные снимки недоступны';

export const sliceFileName = (instance: number) => `${String(instance).padStart(4, '0')}.dcm`;

/** Keeps the last header: all slices may come from the frames of one large file. */
function headerReader(): (file: string) => Promise<DataSet> {
  let last: { file: string; header: Promise<DataSet> } | undefined;
  return (file) => {
    if (last?.file !== file) last = { file, header: readFile(file).then((bytes) => openDataSet(bytes, 'header')) };
    return last.header;
  };
}

/** Gives what makes the file of each slice of one request. With `studyUid`, sources of another study are refused. */
export function sliceEncoder(studyUid?: string) {
  const [readSource, readMask] = [headerReader(), headerReader()];
  return async (series: DerivedSeriesRecord, one: DerivedSliceRecord, seriesUid: string, instance: number) => {
    const { rows, cols, sourceFrame, maskFrame, description } = one;
    const [source, mask] = await Promise.all([readSource(one.src), one.mask ? readMask(one.mask).then(sopOf) : null]);
    if (mask && studyUid && mask.study !== studyUid) throw new Error('Маска принадлежит другому исследованию');
    const subtraction = mask ? { description, mask, maskFrame } : undefined;
    const values = { studyUid, seriesUid, instance, rows, cols, sourceFrame, sliceTags: one.tags, subtraction };
    return slice(source, one.pixels, { ...series, ...values });
  };
}
