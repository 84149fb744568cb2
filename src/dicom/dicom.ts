/** What other parts of a page ask of the reading of DICOM files. */
import { provide } from '../kit/registry.ts';
import { groupImages } from './grouping/groupImages.ts';
import { seriesClock } from './header/seriesClock.ts';
import { xrayDisplay, xrayTone } from './header/xrayDisplay.ts';
import { parseDicom } from './parseDicom.ts';
import { loadPixels } from './pixels/pixels.ts';
import { hasRecordedName } from './recognising/recordedName.ts';
import { mammoViews, xrayPair } from './recognising/standardViews.ts';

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

/**
 * Merged into the registry's own interface, so the type under this name follows the object above:
 * a function added there needs no second declaration.
 */
declare module '../kit/registry.ts' {
  interface PageModules {
    Dicom: typeof Dicom;
  }
}

/**
 * Importing this module registers nothing; this call does, so it must come before any use through
 * the registry.
 */
export function startDicom(): void {
  provide('Dicom', Dicom);
}
