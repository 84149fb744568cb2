import { readFileSync } from 'node:fs';
import { openDataSet, PIXELS } from '../../../dicom/file/dataSet.ts';

async function pixelsOf(file: string): Promise<Buffer> {
  const bytes = readFileSync(file);
  const element = (await openDataSet(bytes)).elements[PIXELS];
  return bytes.subarray(element?.dataOffset ?? 0, element && element.dataOffset + element.length);
}

/** Whether two files hold the same pixels byte for byte, whatever they say of them. */
export const holdSamePicture = async (one: string, other: string): Promise<boolean> =>
  (await pixelsOf(one)).equals(await pixelsOf(other));
