/** The template that a new report starts from, by the modality and the words of its study. */
// no-i18n-file
import type { ReportTemplate } from '../../base/records/report.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { isHeartCine } from '../../dicom/recognising/dynamics.ts';
import { sexOf } from '../word/formFields.ts';

type Rule = [words: RegExp, group: string, name: RegExp];

/** A pattern in which "^" is the start of a word: "таз" also stands in "метастаз". */
const words = (pattern: string) => new RegExp(pattern.replaceAll('^', WORD_START));
const spine = (letter: string, others: string) => words(`^${letter}[ _-]?spine|${others}`);

const HEAD = /brain|head|cereb|голов|мозг/;
const CHEST = /chest|thorax|lung|огк|грудн[а-яё]+ клет|л[её]гк/;
const ABDOMEN = words('abdom|^abd(?![a-z])|liver|mrcp|pancrea|kidney|брюш|печен|холангио');

/** In their order: "тазобедренный" is a hip before it is a pelvis. */
const mrRules = (female: boolean): Rule[] => [
  [/prostat|простат|предстат/, 'Малый таз', /предстательная/],
  [words('^iac|auditory|temporal bone|височн[а-яё]+ кост|слухов[а-яё]+ проход|мостомозж'), 'Головной мозг', /височные/],
  [/fistul|perian|свищ|перианал/, 'Мягкие ткани', /перианальная область, свищ/],
  [/implant|имплант/, 'Молочные железы и средостение', /имплант/],
  [/mediast|средостен/, 'Молочные железы и средостение', /средостение/],
  [/whole.?body|вс[её] тело|всего тела/, 'Всё тело', /скрининг/],
  [/pituit|гипофиз|sella|селл/, 'Гипофиз', /норма/],
  [/orbit|орбит/, 'Орбиты', /норма/],
  [words('^mrv|venog|веногр|венозн[а-яё]+ синус'), 'Сосуды', /вены и синусы/],
  [/sinus|пазух/, 'Пазухи носа', /норма/],
  [/heart|cardiac|сердц|кардио/, 'Сердце', /норма/],
  [/carotid|(mra|angio).*neck|neck.*(mra|angio)|(ангио|артери|сосуд).*шеи/, 'Сосуды', /артерии шеи/],
  [/mra|angio|tof|ангио/, 'Сосуды', /артерии головного/],
  [words('sacroil|^sij|^si[ _-]?joint|^кпс|крестцово-подвзд'), 'Суставы', /крестцово-подвздошные/],
  [/coccy|sacrum|sacral|копчик|крестец|крестц/, 'Позвоночник', /копчик/],
  [words('crani[a-z]*[ -]?(?:vert|cerv)|^cvj|краниоверт'), 'Позвоночник', /краниоверт/],
  [/cervix|uter|матк/, 'Малый таз', /женский/],
  [spine('l', '^l[ /_-]?s[ _-]?spine|lumb|поясн'), 'Позвоночник', /поясн/],
  [spine('c', 'cerv|шейн'), 'Позвоночник', /шейн/],
  [spine('t', 'thorac|dorsal|грудн[а-яё]+ отд'), 'Позвоночник', /грудн/],
  [/knee|колен/, 'Суставы', /коленный/i],
  [/brachial|plexus|сплетен/, 'Плечевое сплетение', /норма/],
  [words('shoulder|^плеч'), 'Суставы', /плечевой/i],
  [words('^hip(?!po)|тазобедр'), 'Суставы', /тазобедр/i],
  [/ankle|голеностоп/, 'Суставы', /голеностоп/i],
  [/wrist|лучезап/, 'Суставы', /лучезап/i],
  [/elbow|локт/, 'Суставы', /локтев/i],
  [words('foot|^стоп'), 'Суставы', /стопа/i],
  [words('^hand|^кист[ьие]'), 'Суставы', /кисть/i],
  [/tmj|внчс|височно-нижнечел/, 'Суставы', /ВНЧС/],
  [words('sternoclav|^scj|^sc[ _-]?joint|грудино-ключ'), 'Суставы', /ГКС/],
  [/thigh|calf|calves|(?:lower|upper) leg|(мышц|мягк).*(б[её]д[её]?р|голен|нижн)/, 'Мягкие ткани', /мышцы/],
  [words('^neck|^ше[яию](?![а-яё])'), 'Мягкие ткани', /шеи/],
  [words('pelvi|^таз'), 'Малый таз', female ? /женский/ : /мужской/],
  [ABDOMEN, 'Брюшная полость', /^норма/],
  [HEAD, 'Головной мозг', /^норма/],
];

/**
 * Regions whose CT and radiographs have no ready text. Their images often carry «CHEST» or «ABDOMEN» as the body part,
 * and a lumbar spine may not start as a normal abdomen.
 */
const WITHOUT_TEXT: Rule = [
  words(
    'spine|vertebr|lumb|cervical|thoracic|dorsal|sacr|coccy|knee|shoulder|clavic|scapul|hip|ankle|foot|elbow|wrist|^hand|joint|bone|^rib|позвон|поясн|шейн|грудн[а-яё]+ отд|крест[ец]|копчик|колен|плеч|ключиц|лопатк|бедр|голен|стоп|локт|запяст|^кист[ьи]|сустав|кост|^р[её]б',
  ),
  'Любая область',
  /без готового/,
];

const CT_RULES: Rule[] = [
  [words('ctp[ae]|^pe(?![a-z])|embol|pulmonary a|тэла|л[её]гочн[а-яё]+ артер|ангиопульм'), 'КТ', /лёгочных артерий/],
  [CHEST, 'КТ', /грудной клетки/],
  [ABDOMEN, 'КТ', /брюшная/],
  [HEAD, 'КТ', /головной мозг/],
  WITHOUT_TEXT,
];

const X_RAY_RULES: Rule[] = [[CHEST, 'Рентгенография', /грудной клетки/], WITHOUT_TEXT];

/** Of the images; a dose page or a saved screen may come first in a study. */
export const modalityOf = ({ series }: StudyRecord): string =>
  ['MR', 'CT', 'CR', 'DX'].find((modality) => series.some((one) => one.modality === modality)) ?? '';

function rulesFor(study: StudyRecord): Rule[] {
  const modality = modalityOf(study);
  if (modality === 'MR') return mrRules(sexOf(study) === 'Женский');
  return modality === 'CT' ? CT_RULES : modality ? X_RAY_RULES : [];
}

/** A ready text says that its region is normal, so a study of an unknown region starts without one. */
export function guessTemplate(templates: readonly ReportTemplate[], study: StudyRecord): ReportTemplate | undefined {
  const first = (group: string, name: RegExp) => templates.find((one) => one.group === group && name.test(one.name));
  const rules = rulesFor(study);
  // The study's own name goes first: one series through the orbits does not make a brain study an orbit study.
  const names = [study.desc, [study.series[0]?.images[0]?.bodyPart, ...study.series.map(({ desc }) => desc)].join(' ')];
  // Nameless images that follow the heartbeat are of the heart.
  if (study.series.some(isHeartCine)) names.push('heart');
  const guesses = names.flatMap((text) =>
    rules.map(([found, group, name]) => found.test(text.toLowerCase()) && first(group, name)),
  );
  return guesses.find(Boolean) || (first('Любая область', /без готового/) ?? templates[0]);
}
