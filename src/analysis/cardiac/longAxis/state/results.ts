/** Volumes, fractions and annulus excursions from the marks on the four- and two-chamber views. */
import type { ResultFinding } from '../../../../base/records/report.ts';
import { ADULT_AGE, yearsOf } from '../../../../dicom/header/patientAge.ts';
import { ifMeasured, sentenceOf } from '../../../../kit/wording/numbers.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { doubtLines } from '../../shared/doubts.ts';
import { fmt } from '../../shared/format.ts';
import { HEART_FINDINGS } from '../../shared/heartFindings.ts';
import { biplane, excursion, millimetres, mono } from '../core/measure.ts';
import { measureCavity } from './cavities.ts';

export type Sex = 'M' | 'F' | '';

export interface LaxVolume {
  /** Millilitres. */
  v: number;
  biplane: boolean;
}

/** Adults, two planes, without the appendage; mean ± 2 SD. */
const LA_REF = {
  M: { lamax: [31, 112], lamaxi: [17, 59], lamin: [6, 44], laef: [46, 77] },
  F: { lamax: [28, 100], lamaxi: [17, 61], lamin: [7, 38], laef: [48, 78] },
} as const;

export const hasPixelSize = ({ rs, cs }: LongAxisCine): boolean => rs > 0 && cs > 0;

export const isOutlined = ({ ph }: LongAxisCine): boolean => [ph.ed, ph.es].some(({ lv, la }) => lv || la);

/** A view is often taken twice. The series that the doctor outlined counts; without one, the first. */
export function countedCine(cines: readonly LongAxisCine[], view: string): LongAxisCine | undefined {
  const showing = cines.filter((cine) => cine.view === view);
  return showing.find(isOutlined) ?? showing[0];
}

function viewData(cine: LongAxisCine) {
  const { ed, es } = cine.ph;
  return {
    view: cine.view,
    lvEd: measureCavity(cine, ed, 'lv'),
    lvEs: measureCavity(cine, es, 'lv'),
    laMin: measureCavity(cine, ed, 'la'),
    laMax: measureCavity(cine, es, 'la'),
    mapse: excursion(ed.ann, es.ann, cine),
    tapse: ed.tv && es.tv ? millimetres(ed.tv, es.tv, cine) : Number.NaN,
  };
}

type ViewData = ReturnType<typeof viewData>;
export type MeasureKey = 'lvEd' | 'lvEs' | 'laMin' | 'laMax';

function volume(views: ViewData[], key: MeasureKey): LaxVolume | null {
  const [a, b] = views.flatMap((view) => view[key] ?? []);
  return a ? { v: b ? biplane(a, b) : mono(a), biplane: !!b } : null;
}

/** A fraction is given only for two volumes from the same planes. */
function chamber(views: ViewData[], full: MeasureKey, empty: MeasureKey) {
  const whole = views.filter((view) => view[full] && view[empty]);
  const paired = whole.length > 0;
  const [max, min] = [volume(paired ? whole : views, full), volume(paired ? whole : views, empty)];
  const stroke = paired ? max!.v - min!.v : Number.NaN;
  return { max, min, paired, stroke, fraction: (100 * stroke) / (max?.v ?? Number.NaN) };
}

/** Null without a four- or two-chamber view that has a pixel size. */
export function compute(cines: readonly LongAxisCine[], bsa: number, chosenSex?: Sex) {
  const axes = ['4ch', '2ch'].flatMap((view) => countedCine(cines, view) ?? []);
  const views = axes.filter(hasPixelSize).map(viewData);
  if (!views.length) return null;
  const [image] = axes[0]!.images;
  const { patientSex } = image!;
  const sex: Sex = chosenSex ?? (patientSex === 'M' || patientSex === 'F' ? patientSex : '');
  const adult = yearsOf(image!) >= ADULT_AGE;
  const la = chamber(views, 'laMax', 'laMin');
  const laBiplane = !!(la.max?.biplane && la.min?.biplane);
  const excursions = views.flatMap(({ mapse }) => mapse ?? []);
  return {
    ...{ views, bsa, sex, adult, la, laBiplane },
    lv: chamber(views, 'lvEd', 'lvEs'),
    mapse: excursions.reduce((sum, mm) => sum + mm, 0) / excursions.length,
    mapseN: excursions.length,
    tapse: views.find(({ view }) => view === '4ch')?.tapse ?? Number.NaN,
    laRef: adult && laBiplane && sex ? LA_REF[sex] : null,
  };
}

export type LaxNumbers = NonNullable<ReturnType<typeof compute>>;

/** Percent and millimetres: below these a ventricle contracts less than it should. */
const LEAST = { ef: 50, mapse: 8, tapse: 17 };

/** What a doctor would say of these numbers: the ready text of a report may not deny it. */
export function laxFinds({ lv, la, laRef, mapse, tapse }: LaxNumbers): ResultFinding[] {
  const largest = laRef?.lamax[1] ?? LA_REF.M.lamax[1];
  const finds = [
    (lv.fraction < LEAST.ef || mapse < LEAST.mapse) && HEART_FINDINGS.leftWeak,
    tapse < LEAST.tapse && HEART_FINDINGS.rightWeak,
    (la.max?.v ?? 0) > largest && HEART_FINDINGS.atriumLarge,
  ];
  return finds.filter((find) => find !== false);
}

/** None before anything was measured. */
// no-i18n
export function reportLines({ lv, la, mapse, tapse, bsa }: LaxNumbers, warnings: readonly string[]): string[] {
  const indexed = (ml: number) => (bsa > 0 && ml > 0 ? ` (${fmt(ml / bsa)} мл/м²)` : '');
  // A systole that is larger than diastole has no fraction.
  const positive = (value: number) => fmt(value > 0 ? value : Number.NaN);
  const text = (name: string, one: LaxVolume | null) =>
    one ? `${name} ${fmt(one.v)} мл${indexed(one.v)}${one.biplane ? '' : ' (одна плоскость)'}` : '';
  const measured = [
    sentenceOf('ЛЖ: ', [
      text('КДО', lv.max),
      text('КСО', lv.min),
      ifMeasured`УО ${positive(lv.stroke)} мл${indexed(lv.stroke)}`,
      ifMeasured`ФВ по длинным осям ${positive(lv.fraction)}%`,
    ]),
    sentenceOf('ЛП: ', [
      text('объём максимальный', la.max),
      text(la.max ? 'минимальный' : 'объём минимальный', la.min),
      ifMeasured`фракция опорожнения ${positive(la.fraction)}%`,
    ]),
    sentenceOf('', [ifMeasured`MAPSE ${fmt(mapse, 1)} мм`, ifMeasured`TAPSE ${fmt(tapse, 1)} мм`]),
  ].filter((line) => typeof line === 'string');
  if (!measured.length) return [];
  return [
    'МРТ сердца, длинные оси (справочный расчёт по контурам, проверенным врачом, метод площадь–длина).',
    ...measured,
    bsa > 0 && `ППТ ${fmt(bsa, 2)} м² (Мостеллер).`,
    ...doubtLines(warnings),
  ].filter((line) => typeof line === 'string');
}
