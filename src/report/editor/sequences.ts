// no-i18n-file: words of Russian reports and of series
/**
 * What a template may say only of a study that has the images for it: the list of its sequences, and denials that one of them
 * has to show. In a template each is a choice of a single option.
 */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { isHeartCine } from '../../dicom/recognising/dynamics.ts';
import { seriesRole } from '../../dicom/recognising/seriesRole.ts';

/** A localizer has all planes, and says nothing of the others. */
const LOCALIZER = /loc|scout|survey|topogr|поиск|разметк/i;
const FEWEST_IMAGES = 5;

/** Without what was taken for planning. */
export const mainSeriesOf = ({ series }: StudyRecord): SeriesRecord[] =>
  series.filter(({ desc, images, localizer }) => images.length >= FEWEST_IMAGES && !localizer && !LOCALIZER.test(desc));

const OF_TWO_PHASES = 'Т1-ВИ (в фазе и противофазе)';
const LATE = 'LGE';
const CINE = 'кино';

/** In the order in which a method lists them. The first row that fits names a series; no row declines its name. */
const SEQUENCES: [written: string, kinds: string[], named: RegExp][] = [
  [OF_TWO_PHASES, ['T1', ''], /in.?phase|out.?(?:of.?)?phase|opp|dual.?(?:echo|ffe|gre)|(?<![a-z])[io]p(?![a-z])/i],
  [LATE, ['T1', ''], /lge|psir|late.?(?:enh|gad)|delayed.?enh|(?<![a-z])de(?![a-z])/i],
  ['Т1-ВИ', ['T1'], /./],
  ['МРХПГ', ['T2'], /mrcp|мрхпг/i],
  ['Т2-ВИ', ['T2'], /./],
  ['PD', ['PD'], /./],
  ['FLAIR', ['FLAIR'], /./],
  ['STIR', ['STIR'], /./],
  ['DWI', ['DWI', 'ADC'], /./],
  ['SWI', ['SWI'], /sw/i],
  ['Т2*-ВИ', ['SWI'], /./],
  ['TOF', ['TOF'], /tof/i],
  ['PWI', ['PERF'], /./],
];
const ORDER = [CINE, ...SEQUENCES.map(([written]) => written)];

/** Undefined where the series doesn't tell. */
function sequenceOf(series: SeriesRecord): string | undefined {
  const { kind, desc } = seriesRole(series);
  if (isHeartCine(series) || /cine|кино/i.test(desc)) return CINE;
  return SEQUENCES.find(([, kinds, named]) => kinds.includes(kind) && named.test(desc))?.[0];
}

const isMadeOfOthers = ({ derived, images }: SeriesRecord): boolean =>
  Boolean(derived) || /derived/i.test(images[0]?.imageType ?? '');

/** The series behind each name; none where most series don't tell theirs. */
function sequencesOf(study: StudyRecord): Map<string, SeriesRecord[]> {
  const found = new Map<string, SeriesRecord[]>(ORDER.map((written) => [written, []]));
  let untold = 0;
  for (const one of mainSeriesOf(study)) {
    const written = sequenceOf(one);
    if (written) found.get(written)!.push(one);
    else if (!isMadeOfOthers(one)) untold++;
  }
  const shown = [...found].filter(([, series]) => series.length);
  return new Map(untold > shown.length ? [] : shown);
}

/** «Т2-ВИ (также с подавлением сигнала жира)» */
function withDetails(written: string, series: SeriesRecord[]): string {
  const roles = series.map(seriesRole);
  if (written === 'DWI') return roles.some(({ kind }) => kind === 'ADC') ? 'DWI с картами ИКД' : written;
  const suppressed = ['Т1-ВИ', 'Т2-ВИ', 'PD'].includes(written) ? roles.filter(({ fs }) => fs).length : 0;
  if (!suppressed) return written;
  return suppressed === roles.length
    ? `${written} с подавлением сигнала жира`
    : `${written} (также с подавлением сигнала жира)`;
}

function listOf(names: string[]): string {
  const last = names.at(-1)!;
  return names.length > 1 ? `в режимах ${names.slice(0, -1).join(', ')} и ${last}` : `в режиме ${last}`;
}

/** What has to be among the sequences for a sentence with these words. */
const NEEDED: [said: RegExp, anyOf: string[]][] = [
  [/диффузи|pi-rads/, ['DWI']],
  [/гемосидерин/, ['SWI', 'Т2*-ВИ']],
  [/стеатоз/, [OF_TWO_PHASES]],
  [/отсроченн/, [LATE]],
  [/сократим|дискинез|створки|кино/, [CINE]],
];

/** What a series has to be named after. */
const NAMED: [said: RegExp, series: RegExp][] = [
  [/mip/, /mip/i],
  [/открыван/, /open|откр/i],
];

/**
 * What a choice of one option says of this study; empty where the study can't tell. Without any of these words it is often
 * untrue, and waits for the doctor: «Носовая перегородка расположена по средней линии».
 */
export function toldBy(study: StudyRecord, option: string, hasContrast: boolean): string {
  const shown = sequencesOf(study);
  if (/^в режим/.test(option))
    return shown.size ? listOf([...shown].map(([written, series]) => withDetails(written, series))) : '';
  const text = option.toLowerCase();
  const needs = [
    ...NEEDED.flatMap(([said, anyOf]) => (said.test(text) ? anyOf.some((one) => shown.has(one)) : [])),
    ...(/контраст/.test(text) ? [hasContrast] : []),
    ...NAMED.flatMap(([said, name]) => (said.test(text) ? study.series.some(({ desc }) => name.test(desc)) : [])),
  ];
  return needs.length && needs.every(Boolean) ? option : '';
}
