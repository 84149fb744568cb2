// no-i18n-file: words in recorded names
/** A time-resolved angiography is built like a tissue dynamic. Only its headers and names tell them apart. */
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';

const FEWEST_PHASES = 3;
const FEWEST_SLICES = 16;

/** Unlike in running text, a digit joins a word here: "mra2" is some other name. */
const words = (pattern: string) => new RegExp(`(?<![\\p{L}\\p{N}])(?:${pattern})(?![\\p{L}\\p{N}])`, 'iu');

const vascularName = words('mra|cta|angio|angiography|мра|кта|ангио|ангиограф\\p{L}*');
const vascularSequence = words('tricks|twist|4d[ _-]*trak');
const tissueDynamic = words('dce|twist[ _-]*vibe');

function looksVascular(phases: PhaseList): boolean {
  const slices = phases[0]?.images.length ?? 0;
  if (phases.length < FEWEST_PHASES || slices < FEWEST_SLICES) return false;
  if (phases.some(({ images }) => images.length !== slices)) return false;
  const headers = phases.map(({ images }) => images[0]!);
  if (headers.some(({ angioFlag }) => angioFlag === 'N')) return false;
  if (
    headers.some(({ angioFlag, imageType }) => angioFlag === 'Y' || imageType.split('\\')[2]?.trim() === 'ANGIO_TIME')
  )
    return true;
  const names = headers.flatMap((one) => [one.seriesDesc, one.protocolName, one.pulseSequenceName, one.sequenceName]);
  const named = (list: RegExp) => names.some((name) => list.test(name));
  return named(vascularName) || (!named(tissueDynamic) && named(vascularSequence));
}

export const isAngio = ({ phases, cardiac }: SeriesRecord): boolean => !!phases && !cardiac && looksVascular(phases);
