/** How the series of a subtraction are called: on the screen, and in the names that saved files keep. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { seriesTitle } from '../../viewer/display/names.ts';

const LONGEST_DESCRIPTION = 64;

/** A mask and the contrast series that it is subtracted from. */
export interface SeriesPair {
  mask: SeriesRecord;
  contrast: SeriesRecord;
}

function labelOf(number: number, title: string, phase?: number, phases?: number): string {
  return [T(`Серия №${number}`), title, phases && T(`фаза ${phase}/${phases}`)].filter(Boolean).join(' · ');
}

export const label = (series: SeriesRecord): string =>
  labelOf(series.number, seriesTitle(series), (series.phaseIndex ?? 0) + 1, series.phases?.length);

/** "S5", or "S5 P2-6" for the second of six phases. */
export const identity = ({ number, phases, phaseIndex = 0 }: SeriesRecord): string =>
  phases ? `S${number} P${phaseIndex + 1}-${phases.length}` : `S${number}`;

/** Saved subtractions are known again by this form. */
export function pairName({ mask, contrast }: SeriesPair): string {
  const title = seriesTitle(contrast).replace(/[\\\r\n\t]/g, ' ');
  const name = `SUB ${identity(contrast)} - M ${identity(mask)}${title && ` · ${title}`}`;
  return [...name].slice(0, LONGEST_DESCRIPTION).join('');
}

export const contrastText = (name: string): string => `${T('После контраста')}: ${name}`;

export const maskText = (name: string): string => `${T('Маска')}: ${name}`;

export const pairText = (contrast: string, mask: string): string => `${contrastText(contrast)}; ${maskText(mask)}`;

const SIDE = 'S(-?\\d+)(?: P(\\d+)-(\\d+))?';
const DERIVATION = new RegExp(`^Quillora pixel-by-pixel subtraction; source ${SIDE}(?=[ ;]).*?; mask ${SIDE}[ ;]`);
const SAVED_NAME = new RegExp(`^SUB ${SIDE} - M ${SIDE}(?:\\s|$)`);

function sideLabel(texts: (string | undefined)[], studySeries: readonly SeriesRecord[]): string {
  const [number = 0, phase, phases] = texts.map((text) => (text === undefined ? undefined : Number(text)));
  const isPhase = (one: SeriesRecord) => one.phases?.length === phases && one.phaseIndex === phase! - 1;
  const source = studySeries.find((one) => !one.subtraction && one.number === number && (!phases || isPhase(one)));
  return source ? label(source) : labelOf(number, '', phase, phases);
}

/** Names the sources of a subtraction that this program saved, also when they are not open. */
export function savedHeader(series: SeriesRecord, studySeries: readonly SeriesRecord[]): string | null {
  if (!series.subtraction || series.subPreview) return null;
  const found = DERIVATION.exec(series.images[0]?.subtractionDerivation ?? '') ?? SAVED_NAME.exec(seriesTitle(series));
  if (!found) return null;
  const sources = pairText(sideLabel(found.slice(1, 4), studySeries), sideLabel(found.slice(4), studySeries));
  return `${T('Субтракция')} · ${sources}`;
}
