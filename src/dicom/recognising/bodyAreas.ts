/** Which part of the body a study shows, found in the names that the scanner recorded. */
import type { StudyRecord } from '../../base/records/series.ts';

/**
 * One row of the search table, either a section or an area inside one. Ids of both kinds share one
 * namespace: rowOf takes the first row that has the id, and areaFits compares a wanted id with
 * areas and sections alike, so a new id must differ from all others.
 */
interface AreaRow {
  id: string;
  name: string;
  /** Empty for a section itself. */
  section: string;
  /**
   * Tested anywhere in the text, so short words need lookarounds: ТАЗ(?!О) keeps "тазобедренный"
   * out of pelvis-any. None has the g flag, with which test() would remember a position between
   * calls and miss matches.
   */
  pattern?: RegExp;
}

/**
 * Without a pattern a section is never a result of findArea; hangArea reaches it through
 * areaGroup. Only wholebody passes one, so it can be found directly although no area lies in it.
 */
const section = (id: string, name: string, pattern?: RegExp): AreaRow => ({ id, name, section: '', pattern });
const area = (id: string, name: string, within: string, pattern: RegExp): AreaRow => ({
  id,
  name,
  section: within,
  pattern,
});

/** In search order. */
export const HANG_AREAS: readonly AreaRow[] = [
  section('head', 'Голова'),
  area('pituitary', 'гипофиз (турецкое седло)', 'head', /SELLA|PITUIT|HYPOPH|ГИПОФ|СЕДЛ/i),
  area('orbits', 'орбиты', 'head', /ORBIT|ОРБИТ/i),
  area(
    'iac',
    'внутренние слуховые проходы',
    'head',
    /(?<![A-Z])IAC|INNER EAR|CPA|CEREBELLOPONT|СЛУХОВ|ПИРАМИД|МОСТОМОЗЖ/i,
  ),
  area('sinus', 'околоносовые пазухи и носоглотка', 'head', /SINUS|NASOPH|ПАЗУХ|НОСОГЛОТ/i),
  area('tmj', 'ВНЧС', 'head', /TMJ|ВНЧС|ВИСОЧНО-НИЖНЕЧЕЛ/i),
  area(
    'head-mra',
    'сосуды головы (МРА, венография)',
    'head',
    /HEAD.*(MRA|ANGIO|TOF)|(MRA|ANGIO|TOF).*HEAD|BRAIN.*(MRA|ANGIO)|COW|WILLIS|VENOGR|(АНГИО|МРА).*(ГОЛОВ|МОЗГ)|(ГОЛОВ|МОЗГ).*(АНГИО|МРА)|ВЕНОГР|СОСУД.*(ГОЛОВ|МОЗГ)/is,
  ),
  area('brain', 'головной мозг', 'head', /HEAD|BRAIN|SKULL|CEREBR|ГОЛОВ|МОЗГ/i),

  section('neck', 'Шея'),
  area(
    'neck-mra',
    'сосуды шеи (МРА)',
    'neck',
    /CAROT|NECK.*(MRA|ANGIO)|(MRA|ANGIO).*NECK|СОННЫХ|БЦА|БРАХИОЦЕФ|СОСУД.*ШЕ/is,
  ),
  area('plexus', 'плечевое сплетение', 'neck', /PLEXUS|СПЛЕТЕН/i),
  area(
    'neck-soft',
    'мягкие ткани шеи и гортань',
    'neck',
    /NECK|LARYN|PHARYN|THYROID|PAROTID|SALIV|ШЕЯ|ШЕИ|ГОРТАН|ГЛОТК|ЩИТОВ|СЛЮН|ОКОЛОУШ/i,
  ),

  section('spine', 'Позвоночник'),
  area('whole-spine', 'весь позвоночник', 'spine', /(WHOLE|TOTAL) ?SPINE|ВЕСЬ ПОЗВОН|ВСЕ ОТДЕЛЫ/i),
  area('c-spine', 'шейный отдел', 'spine', /C-?SPINE|CERVICAL|ШЕЙН\S* ОТД/i),
  area('t-spine', 'грудной отдел', 'spine', /TH?-?SPINE|THORACIC SPINE|ГРУДН\S* ОТД/i),
  area('l-spine', 'поясничный отдел', 'spine', /L-?SPINE|LUMBAR|LUMBO|ПОЯСН/i),
  area('sacrum', 'крестец и копчик', 'spine', /SACR|COCCY|КРЕСТЦ|КОПЧ/i),
  area('spine-any', 'позвоночник и спинной мозг', 'spine', /SPINE|SPINAL|MYELO|ПОЗВОН|СПИНН|МИЕЛ/i),

  section('chest', 'Грудная клетка'),
  area('breast', 'молочные железы', 'chest', /BREAST|MAMM|МОЛОЧН|МАММ/i),
  area('heart', 'сердце', 'chest', /HEART|CARD|СЕРДЦ|КАРДИ/i),
  area('chest-any', 'средостение и лёгкие', 'chest', /CHEST|THORAX|LUNG|MEDIAST|ГРУДН|ЛЁГК|ЛЕГК|СРЕДОСТ/i),

  section('abdomen', 'Живот'),
  area('mrcp', 'желчные протоки (МРХПГ)', 'abdomen', /MRCP|CHOLANG|BILI|ХОЛАНГ|МРХПГ|ЖЕЛЧ/i),
  area('liver', 'печень', 'abdomen', /LIVER|HEPAT|ПЕЧЕН/i),
  area('pancreas', 'поджелудочная железа', 'abdomen', /PANCR|ПОДЖЕЛ/i),
  area('kidney', 'почки и надпочечники', 'abdomen', /KIDNEY|RENAL|ADRENAL|УРОГР|UROGR|ПОЧК|НАДПОЧ/i),
  area('bowel', 'кишечник (энтерография)', 'abdomen', /ENTERO|BOWEL|SMALL INT|ЭНТЕРО|ТОНК\S* КИШ|КИШЕЧН/i),
  area('abdomen-any', 'брюшная полость', 'abdomen', /ABDOM|ЖИВОТ|БРЮШ/i),

  section('pelvis', 'Малый таз'),
  area('prostate', 'предстательная железа', 'pelvis', /PROSTAT|ПРОСТАТ|ПРЕДСТАТ/i),
  area('female', 'матка и яичники', 'pelvis', /UTER|OVAR|CERVIX|ENDOMET|МАТК|ЯИЧН|ШЕЙК[АИ] МАТ|ЭНДОМЕТ/i),
  area('rectum', 'прямая кишка и свищи', 'pelvis', /RECT|FISTUL|PERIAN|ПРЯМ\S* КИШ|СВИЩ|ПАРАРЕКТ|ПЕРИАН/i),
  area('bladder', 'мочевой пузырь', 'pelvis', /BLADDER|МОЧЕВ/i),
  area('scrotum', 'мошонка и половой член', 'pelvis', /SCROT|TESTI|PENI|МОШОН|ЯИЧК|ПОЛОВ\S* ЧЛЕН/i),
  area('pelvis-any', 'малый таз', 'pelvis', /PELV|(?<![А-ЯЁ])ТАЗ(?!О)/i),

  section('msk', 'Суставы и конечности'),
  area('shoulder', 'плечевой сустав', 'msk', /SHOULDER|ПЛЕЧЕВ/i),
  area('elbow', 'локтевой сустав', 'msk', /ELBOW|ЛОКТ/i),
  area('wrist', 'кисть и запястье', 'msk', /WRIST|HAND|FINGER|ЗАПЯСТ|КИСТИ|КИСТЬ|ПАЛЬЦ/i),
  area('hip', 'тазобедренный сустав', 'msk', /(?<![A-Z])HIPS?(?![A-Z])|ТАЗОБЕДР/i),
  area('knee', 'коленный сустав', 'msk', /KNEE|КОЛЕН/i),
  area('ankle', 'голеностоп и стопа', 'msk', /ANKLE|FOOT|FEET|TOE|ГОЛЕНОСТОП|СТОП[АЫЕ]/i),
  area(
    'limb',
    'мягкие ткани конечностей',
    'msk',
    /THIGH|FEMUR|CALF|TIBIA|HUMER|FOREARM|ARM|LEG|БЕДР[ОАЕ]|ГОЛЕН[ЬИ]|ПРЕДПЛЕЧ|ПЛЕЧ[ОА]|КОНЕЧН/i,
  ),

  section('wholebody', 'Всё тело', /WHOLE ?BODY|WB[-_ ]?DWI|DWIBS|ВС[ЕЁ] ТЕЛО|ВСЕГО ТЕЛА/i),
];

/** Asked last: names of these also stand in the names of their neighbours. */
const AREA_GENERAL = new Set(['brain', 'spine-any', 'neck-soft', 'chest-any', 'limb', 'abdomen-any', 'pelvis-any']);

/**
 * Finds sections as well as areas. An unknown or empty id gives undefined, for which areaGroup and
 * areaName each have a fallback.
 */
const rowOf = (id: string) => HANG_AREAS.find((row) => row.id === id);

/** An area's id, or empty. */
export function findArea(text: string): string {
  // Rows without a pattern yield undefined and drop out. The filter keeps the table's order, on
  // which the choice below depends.
  const matching = HANG_AREAS.filter(({ pattern }) => pattern?.test(text));
  // The first specific match wins even if a general one stands before it. In "шейного отдела
  // спинного мозга" brain matches first through МОЗГ, but it is in AREA_GENERAL, so c-spine is
  // returned. When only general rows match, the earliest is taken: HEAD NECK gives brain, not
  // neck-soft.
  return (matching.find(({ id }) => !AREA_GENERAL.has(id)) ?? matching[0])?.id ?? '';
}

/** The section that an area lies in; anything else stays. */
export const areaGroup = (id: string): string => rowOf(id)?.section || id;

/**
 * Takes section ids too: spine gives "Позвоночник". An unknown id gives an empty string.
 */
export const areaName = (id: string): string => rowOf(id)?.name ?? '';

/**
 * A wanted section accepts the areas in it, but not the reverse: a found c-spine fits a wanted
 * spine, while a found spine does not fit a wanted c-spine. The first condition keeps an empty
 * result from fitting an empty wish.
 */
export const areaFits = (wanted: string, found: string): boolean =>
  found !== '' && (found === wanted || areaGroup(found) === wanted);

/** The names of series alone tell no more than the section. */
export function hangArea({ series, desc }: StudyRecord): string {
  const bodyPart = series[0]?.images[0]?.bodyPart ?? '';
  // Body part and description are searched as one text, so they can complete each other: HEAD with
  // MRA gives head-mra, where HEAD alone gives brain. The series are asked only when this finds
  // nothing, which findArea reports as an empty string, hence the || operator.
  return findArea(`${bodyPart} ${desc ?? ''}`) || areaGroup(findArea(series.map((one) => one.desc).join(' ')));
}
