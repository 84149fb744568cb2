/** What other parts of a page ask of the reading of DICOM files. */
import { provide } from '../kit/registry.ts';
import { groupImages } from './grouping/groupImages.ts';
import { parseDicom } from './parseDicom.ts';
import { loadPixels } from './pixels.ts';
import { hasRecordedName } from './recordedName.ts';
import { seriesClock } from './seriesClock.ts';
import { mammoViews, xrayPair } from './standardViews.ts';
import { xrayDisplay, xrayTone } from './xrayDisplay.ts';

export const Dicom = {
  seriesClock,
  parseDicom,
  groupImages,
  loadPixels,
  hasRecordedName,
  xrayPair,
  mammoViews,
  xrayDisplay,
  xrayTone,
};

declare module '../kit/registry.ts' {
  interface PageModules {
    Dicom: typeof Dicom;
  }
}

export function startDicom(): void {
  provide('Dicom', Dicom);
}
