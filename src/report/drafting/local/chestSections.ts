// no-i18n-file: section titles and spoken Russian
/** Where a remark stands in a study of the chest that names no structure: «выпот слева», «очагов нет», «ЦВК справа». */
import { low } from '../../../base/wordEdges.ts';
import { statesFinding } from '../../language/denials/contradiction.ts';
import { withWholeTerms } from '../../language/denials/findings.ts';
import { isOrgan, liesIn, placesIn } from '../../language/denials/places.ts';

const LUNGS = /^лёгкие$/i;
const PLEURA = /^плевр/i;
const HEART = /^сердце/i;
const MEDIASTINUM = /^средостение/i;
const AIRWAYS = /^трахея/i;
const ABDOMEN = /живота$/i;
const LUNG_ARTERIES = /^лёгочные артерии/i;
const NODES = /^лимфатические/i;
const BONES = /^кости/i;
const SOFT_TISSUE = /мягкие ткани$/i;

/** The end of a catheter lies in a great vessel, and a tube in the windpipe. */
const LINE =
  /(?:^| )(?:(?:[а-я]+ )?(?:венозн|центральн)[а-я]* катетер|катетер [а-я ]*вен|цвк|порт-?систем|(?:[а-я]*кардио)?стимулятор|электрод|(?:назогастральн|желудочн)[а-я]* зонд)/;
/** «ПЖ больше ЛЖ», «ложный просвет тромбирован» */
const VESSEL_OR_CHAMBER = /^(?:[лп]ж(?![а-я])|(?:ложн|истинн)[а-я]+ просвет|(?:ложн[а-я]+ )?аневризм)/;
const TUBE = /^трубка |(?:интубационн|эндотрахеальн|трахеостомическ)[а-я]* трубк/;

/** «Слева в верхней доле фиброз с бронхоэктазами» */
const LOBE = /(?:^| )в(?: [а-я]+){0,2} (?:дол[еия]|верхушк|язычк|s\d|сегмент(?!арн))(?!.*(?:артери|ветв))/;
/** What it comes with, or what it may be: «узелок в средней доле, вероятно внутрилёгочный лимфоузел». */
const ASIDE = / со? (?!обеих|двух)|,? (?:вероятн|возможно|предположительно|скорее всего)/;

const CLOT = /(?:^| )(?:[а-я]*тромб(?!оц)|[а-я]*эмбол|дефект|окклюзи[а-я]* (?:[а-я]+ )?(?:ветв|артери))/;

const EFFUSION = /^(?!уров|.*(?:полост|каверн|абсцесс|кист))(?:[а-я]+ ){0,3}(?:выпот|жидкост)[а-я]*(?! (?:в|вокруг) )/;
const OF_SIDE = /справа|слева|с двух|с обеих|двусторонн|(?:право|лево)сторонн/;

const LESIONS =
  /^(?:(?:справа|слева) )?(?:(?:друг|нов|свеж|множественн|единичн|мелк|остаточн|прежн|перилимфатическ|центрилобулярн)[а-я]+ )*(?:оча(?:г|ж)|узелк|узелок|узл(?:ы|а|ов)(?![а-я])|опухоль|метастаз|инфильтрат|участ[а-я]+ (?:уплотнени|консолидаци|инфильтраци|пневмофиброз))/;
/** What only a lung has. */
const OF_AIR =
  /(?:^| )(?:инфаркт|фиброзн|дорожк|затемнени|затенени|инфильтраци|консолидаци|гиповентиляц|ателектаз|булл|скобк|секвестр|пневмо(?:фиброз|склероз|кони)|альвеолит|асбестоз|силикоз|(?:участ[а-я]+ )?[а-я]* ?воздушност)/;
/** These have lesions of their own. */
const SOLID = /живот|кост|сравнение/i;

const ABDOMINAL = [
  'liver',
  'gallbladder',
  'bileducts',
  'spleen',
  'pancreas',
  'kidneys',
  'adrenals',
  'stomach',
  'bowel',
];

/** Signs of the lung that are called by something else. */
const OF_LUNG = /бронхограмм|^(?:[а-я]+ )?(?:рак|опухоль) (?:[а-я]+ )?легкого/;

/** The titles that it may stand under, the best first. `facts` is in lower case, `previous` a title. */
export function chestTitles(facts: string, previous = ''): RegExp[] {
  if (TUBE.test(facts)) return [AIRWAYS, HEART];
  if (VESSEL_OR_CHAMBER.test(facts)) return /легочн/.test(facts) ? [LUNG_ARTERIES, HEART] : [HEART];
  if (LINE.test(facts) && !/плевр/.test(facts)) return [HEART];
  if (OF_LUNG.test(facts)) return [LUNGS];
  if (/деформаци[а-я]* грудной|сколиоз|кифоз|остеохондроз|спондил|остеопороз/.test(facts)) return [BONES];
  const [main = ''] = facts.split(ASIDE);
  if (/^(?:[а-я]+ )?лимф(?:о?аден|о?узл|атическ)/.test(main)) return [NODES];
  if (/^(?:[а-я]+ )?бронх(?:оэктаз|ит(?![а-я]))/.test(main)) return [AIRWAYS, LUNGS];
  // After «киста печени», a segment without a side is the liver's.
  if (LOBE.test(main) && !CLOT.test(main) && !placesIn(main).some(isOrgan))
    return [ABDOMEN.test(previous) && !OF_SIDE.test(main) ? ABDOMEN : LUNGS];
  if (!CLOT.test(main) && placesIn(main).join() === 'lungs') return [LUNGS];
  const organs = placesIn(withWholeTerms(facts)).filter(isOrgan);
  if (CLOT.test(facts) && placesIn(facts).every((place) => place === 'lungs')) return [LUNG_ARTERIES, HEART];
  if (organs.length > 0 && organs.every((organ) => ['breast', 'implants'].includes(organ))) return [SOFT_TISSUE];
  if (organs.length > 0 && organs.every((organ) => organ === 'esophagus')) return [MEDIASTINUM];
  if (organs.length > 0 && organs.every((organ) => organ === 'hila')) return [LUNGS];
  if (organs.length > 0) return organs.every((organ) => liesIn([organ], ABDOMINAL)) ? [ABDOMEN] : [];
  if (/^(?:[а-я]+ )?липом/.test(facts)) return [SOFT_TISSUE];
  if (/(?:^| )(?:дренаж|спа(?:йк|ечн)|шварт)/.test(facts)) return [PLEURA];
  // Without a side, it may go on about the pericardium or the belly.
  if (EFFUSION.test(facts) && (OF_SIDE.test(facts) || !(HEART.test(previous) || ABDOMEN.test(previous))))
    return [PLEURA];
  if (/^уров/.test(facts) && LUNGS.test(previous)) return [LUNGS];
  if (/^(?:[а-я]+ )?засто/.test(facts)) return [LUNGS];
  if (
    /(?:^| )(?:кальцинат|петрификат)/.test(facts) &&
    !HEART.test(previous) &&
    !NODES.test(previous) &&
    !SOLID.test(previous)
  )
    return [LUNGS];
  if (OF_AIR.test(facts) && !/мягк|синус/.test(facts)) return [LUNGS];
  const isOfBone = placesIn(facts).length > 0 || /(?:^| )(?:th|[ctl])\d/.test(facts);
  // «Перелом ребра, очагов нет» is no longer about the bones.
  const goesOn = (/(?:^| )(?:нет|не [а-я]+)$/.test(facts) ? ABDOMEN : SOLID).test(previous);
  return LESIONS.test(facts) && !isOfBone && !goesOn ? [LUNGS] : [];
}

const OF_FRAME =
  /перелом|вывих|трещин|остео|склероз|хондр|артроз|спонд|сколиоз|кифоз|лордоз|деформаци|деструкц|мягк|кож|гематом|липом|грыж|операци|состояние|th\d|(?:^| )[lt]\d/;

/** A finding that names no structure is the lung's, and not that of the last section for want of a better one. */
export const isOfLung = (text: string, title = ''): boolean =>
  (!title || SOFT_TISSUE.test(title)) &&
  statesFinding(text) &&
  placesIn(text).length === 0 &&
  !OF_FRAME.test(low(text));
