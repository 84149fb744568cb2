// no-i18n-file: spoken Russian
/** Whether a phrase said beside the open finding speaks of another one, or of another organ. */
import type { Said } from '../../../base/records/assistant.ts';
import type { KbPathology, KbRegion, KbSign } from '../../../base/records/knowledgeBase.ts';
import type { SectionHeading } from '../../../base/records/report.ts';
import { sectionOf } from '../../editor/dictatedSections.ts';
import { PREAMBLE } from '../../editor/openReport.ts';
import { sectionFor } from '../../editor/sections.ts';
import { panel, shownReport } from '../../editor/state.ts';
import { correctedWords } from '../../language/corrections.ts';
import { D_GLUE } from '../../language/forms.ts';
import { isFormOf } from '../../language/nearWords.ts';
import { normalize } from '../../language/numbers.ts';
import { goesOn } from '../../placing/anyReport.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../../placing/learned.ts';
import { saysNormal, tellsOfFinding } from '../../placing/normal.ts';
import { isAdjective, isPredicate, isPreposition } from '../../placing/wordForms.ts';
import { wordsOf } from '../../placing/words.ts';
import type { AssistChoices } from '../choices.ts';
import { saysAbsent } from '../denial.ts';
import { canBeAbsent, kwParse } from '../kwParse.ts';
import { findPathology, lostWords, namesSaid } from '../naming.ts';
import { onlySize } from '../phraseSizes.ts';
import { type Finding, isConfirmed, namesOf } from './liveDraft.ts';

/** A phrase that opens a pathology may end with its size. */
export function readOpening(pathology: KbPathology, phrase: string): Said {
  const { set, size, sizeAt } = kwParse(pathology, phrase);
  const last = size || sizeAt ? null : onlySize(pathology, phrase);
  return { set, size: last ? [last] : size, sizeAt, free: [] };
}

/** The active section's title may name the structure. */
export const isNamed = (pathology: KbPathology, phrase: string): boolean =>
  namesSaid(pathology, normalize(phrase), shownReport()!.sections[panel.active]?.t).length > 0;

export const onlyPlaces = (pathology: KbPathology, phrase: string): boolean =>
  Object.keys(kwParse(pathology, phrase).set).every((id) =>
    pathology.signs.some((sign) => sign.id === id && sign.place),
  );

/** «Размер кисты 12 мм» gives the open one its size. */
const MEASURES = /(?:размер|диаметр|толщин|длин|ширин|высот|объ[её]м)/i;

/** The words that were said of the finding, or its name. */
function saidOf({ pathology, draft }: Finding): string[] {
  const said = draft.entries.flatMap((entry) => (entry.k === 'say' ? entry.text : []));
  return said.length ? said : [pathology.name];
}

const saysNewPlace = ({ signs }: KbPathology, { sel }: AssistChoices, set: Record<string, number>): boolean =>
  signs.some(({ id, place }) => place && id in set && sel[id] !== set[id]);

/** The phrase names another place than the open finding's. What «слева тоже» has kept of the one before may still change. */
function liesApart(finding: Finding, set: Record<string, number>): boolean {
  const { pathology, draft, choices } = finding;
  const isSaid = (id: string) => isConfirmed(finding) || draft.entries.some((one) => one.k === 'say' && id in one.set);
  return pathology.signs.some(
    ({ id, place }) =>
      place && id in set && typeof choices.sel[id] === 'number' && choices.sel[id] !== set[id] && isSaid(id),
  );
}

/** «Справа тоже» */
export const ALSO = /(?<![а-яё])(?:тоже|также)(?![а-яё])/i;

/**
 * «Протрузия L5-S1 3 мм» beside that of L4-L5, «слева 9 мм» beside the one on the right, «нижний полюс 12 мм» beside one that
 * has its size. «L5-S1» alone corrects the level, and so does «нет, слева».
 */
function isNextOfKind(finding: Finding, phrase: string): boolean {
  const { region, pathology, choices } = finding;
  const { set, size, sizeAt } = readOpening(pathology, phrase);
  const isMeasuredAgain = size !== null && choices.size.some((value) => value !== null) && !MEASURES.test(phrase);
  const saysMore =
    isNamed(pathology, phrase) ||
    ALSO.test(phrase) ||
    size !== null ||
    sizeAt !== undefined ||
    Object.keys(set).length > 1 ||
    lostWords(pathology, region, normalize(phrase)).length > 0;
  return liesApart(finding, set)
    ? saysMore
    : (isMeasuredAgain && isNamed(pathology, phrase)) ||
        ((isMeasuredAgain || ALSO.test(phrase)) && saysNewPlace(pathology, choices, set));
}

/**
 * «Нижний полюс 14 мм» after a cyst of the left kidney is of the same kidney, and «справа 3 мм» of the same sinus: it stays in the
 * section. «Справа тоже» keeps every place.
 */
export function placesKept({ pathology, choices }: Finding, phrase: string): Record<string, number> {
  const { set } = kwParse(pathology, phrase);
  const tellsSection = ({ id, options }: KbSign) =>
    id === 'level' || id === 'side' || options.some(({ section }) => section);
  const isKept = (sign: KbSign) => sign.place && !(sign.id in set) && (tellsSection(sign) || ALSO.test(phrase));
  const kept = isNamed(pathology, phrase) ? [] : pathology.signs.filter(isKept);
  return Object.fromEntries(
    kept.flatMap(({ id }) => (typeof choices.sel[id] === 'number' ? [[id, choices.sel[id]]] : [])),
  );
}

const namesThing = (phrase: string): boolean => wordsOf(phrase).some((word) => isThing(word) && !isAdjective(word));

/**
 * «В S7 12 мм с перегородкой» beside a cyst in S4 is of another cyst, and so is «слева 1 степени», but «справа без особенностей»
 * is not.
 */
export const isUnnamedNext = (finding: Finding, phrase: string): boolean =>
  isNextOfKind(finding, phrase) &&
  (readOpening(finding.pathology, phrase).size !== null ||
    ALSO.test(phrase) ||
    answersSign(finding.pathology, phrase)) &&
  !isNormal(phrase) &&
  !isNamed(finding.pathology, phrase) &&
  !namesThing(phrase) &&
  // «Справа фолликул 18 мм»
  !lostWords(finding.pathology, finding.region, normalize(phrase)).some((word) => isNoun(word) && !isStructure(word));

/** «Там узлы» and «отёк вокруг» tell more of the open finding, but not «фасция утолщена с отёком вокруг». */
const POINTS_BACK = /^(?:там|тут|здесь|внутри|рядом|в н[её]м|в ней|в них)(?![а-яё])|(?<![а-яё]| со? \S+ )вокруг$/i;

/**
 * The section that the phrase speaks of behind what was said of the finding, if not the finding's. Who the patient is and why he
 * came tell of no organ.
 */
export function sectionElsewhere(finding: Finding, phrase: string): SectionHeading | undefined {
  const at = sectionFor(namesOf(finding));
  const said = saidOf(finding);
  // «Правосторонняя» · «подтверждаю» · «спинной мозг без особенностей»
  const to = sectionOf([...said, phrase].join(isConfirmed(finding) ? '.\n' : '\n'), at);
  const section = shownReport()!.sections[to];
  if (to === at || to === sectionOf(said[0]!, at) || PREAMBLE.includes(section?.t ?? '')) return undefined;
  // «У полюса доли» and «узлы смешанного строения» tell nothing by themselves.
  const tellsNothing = !saysNormal(phrase) && !tellsOfFinding(phrase) && !namesSection(section!, phrase);
  const actor = actorIn(phrase);
  const reaches = actor !== undefined && !namesSection(section!, actor);
  const isPart = tellsNothing || reaches || goesOn(said.join(' '), phrase);
  return isPart && !isConfirmed(finding) ? undefined : section;
}

/** «Задний край» of «задний край выступает в канал», and nothing of «вдаётся в мочевой пузырь» */
export function actorIn(phrase: string): string | undefined {
  const words = wordsOf(phrase);
  const verb = words.findIndex((word) => isPredicate(word) && /[аеиуюя]т(?:ся)?$/.test(word));
  return verb < 0 ? undefined : words.slice(0, verb).join(' ');
}

const namesSection = ({ t, aliases = [] }: SectionHeading, phrase: string): boolean =>
  [t, ...aliases].flatMap(wordsOf).some((word) => wordsOf(phrase).some((other) => isFormOf(other, word)));

/** «Субхондральный перелом» and «глубина 4 мм» tell more of a finding that the doctor has not confirmed yet. */
function isDetail(finding: Finding, phrase: string): boolean {
  const { set } = kwParse(finding.pathology, phrase);
  return (
    !isConfirmed(finding) &&
    !liesApart(finding, set) &&
    !openedBy(finding.region, phrase) &&
    !sectionElsewhere(finding, phrase)
  );
}

/** «Корешки не сдавлены» is about the protrusion whose card asks for that. */
const answersSign = (pathology: KbPathology, phrase: string, isMeant = ({ place }: KbSign) => !place): boolean => {
  const { set } = kwParse(pathology, phrase);
  return pathology.signs.some((sign) => sign.id in set && isMeant(sign));
};

const isOrgan = (word: string): boolean => isStructure(word) && !/^с(?:права|лева)$/.test(word);

export const isThing = (word: string): boolean => isOrgan(word) || isFinding(word) || isSaidAbsent(word);

/** «Семенные пузырьки не изменены» has a section of its own, whatever the card asks of a «пузырь». */
const isAllOf = ({ t }: SectionHeading, phrase: string): boolean =>
  saysNormal(phrase) && wordsOf(t).every((word) => wordsOf(phrase).some((other) => isFormOf(word, other)));

/**
 * «В правой почке камень» and «почки не изменены» beside a cyst of the liver belong into another section, without a card. But
 * «структура однородная» is said of the cyst.
 */
function isOfAnotherOrgan(finding: Finding, phrase: string): boolean {
  const { region, pathology } = finding;
  const { sections } = shownReport()!;
  const to = POINTS_BACK.test(phrase) ? undefined : sectionElsewhere(finding, phrase);
  const lost = lostWords(pathology, region, normalize(phrase));
  return (
    to !== undefined &&
    (lost.length > 0 || !namesPlace(phrase)) &&
    (isAllOf(to, phrase) || !answersSign(pathology, phrase) || lost.some(isThing)) &&
    // A longer phrase opens no card.
    !(isShort(phrase) && findPathology(region, phrase, { open: pathology, sections, active: panel.active }))
  );
}

/**
 * «Левая почка» after a cyst of the right one, and «левый без кист»: the organ of the other side, while «слева» alone corrects
 * the cyst's.
 */
function turnsToOtherSide(finding: Finding, phrase: string): boolean {
  const { region, pathology, choices } = finding;
  const { set } = kwParse(pathology, phrase);
  const isOtherPlace = saysNewPlace(pathology, choices, set) && onlyPlaces(pathology, phrase);
  const saysMore = lostWords(pathology, region, normalize(phrase)).length > 0;
  return (isOtherPlace && saysMore && isNormal(phrase)) || (liesApart(finding, set) && wordsOf(phrase).some(isOrgan));
}

/** «В шестом сегменте», «L4-L5» */
const saysPlace = (pathology: KbPathology, phrase: string): boolean =>
  answersSign(pathology, phrase, ({ place }) => Boolean(place));

/** «Конкремент правой почки» beside a cyst of it and «в шестом сегменте метастаз», but neither «с кальцинатами» nor «там узлы» */
function isOtherFinding(finding: Finding, phrase: string): boolean {
  const { region, pathology, choices } = finding;
  const [first = ''] = wordsOf(phrase);
  const lost = lostWords(pathology, region, normalize(phrase)).filter((word) => !/^\d/.test(word));
  return (
    !POINTS_BACK.test(phrase) &&
    (!isPreposition(first) || saysPlace(pathology, phrase)) &&
    !saysNormal(phrase) &&
    (isConfirmed(finding)
      ? // «Асцит умеренный» answers whether a cirrhosis has one.
        lost.length > 0 && wordsOf(phrase).some(isFinding) && !answersSign(pathology, phrase, canBeAbsent)
      : !answersSign(pathology, phrase) &&
        lost.some(isFinding) &&
        (saysNewPlace(pathology, choices, kwParse(pathology, phrase).set) || !isDetail(finding, phrase)))
  );
}

/** «Печень 160 на 120 мм» beside a cyst of it, but not «проток 12 мм» where the card asks for that. */
function measuresOrgan({ pathology }: Finding, phrase: string): boolean {
  const { slots = [], say = '' } = pathology.measure ?? {};
  const [first = ''] = wordsOf(phrase).filter((word) => !isAdjective(word));
  const isOwn = [...slots, say].flatMap(wordsOf).some((word) => isFormOf(word, first));
  return isStructure(first) && !isOwn && !D_GLUE.test(first) && kwParse(pathology, phrase).size !== null;
}

/** «Левая почка» beside a protrusion, whose card knows no kidneys; but «слева» is of the protrusion */
const namesOtherOrgan = (finding: Finding, phrase: string): boolean =>
  namesPlace(phrase) &&
  lostWords(finding.pathology, finding.region, normalize(phrase)).some(isOrgan) &&
  !isDetail(finding, phrase);

export const speaksOfAnother = (finding: Finding, phrase: string): boolean =>
  correctedWords(phrase) === phrase &&
  // «Распространяется на шейку»
  (actorIn(phrase) !== '' || isConfirmed(finding)) &&
  [isNextOfKind, turnsToOtherSide, isOtherFinding, namesOtherOrgan, isOfAnotherOrgan, measuresOrgan].some((isIt) =>
    isIt(finding, phrase),
  );

/** «Левая почка» begins a remark: what is said next may be normal, or another finding. «Контуры ровные» says all. */
export function namesPlace(phrase: string): boolean {
  const words = wordsOf(phrase);
  const endsInPlace = isStructure(words.at(-1) ?? '') || /^(?:прав|лев)/.test(words.at(-1) ?? '');
  return words.some(isStructure) && endsInPlace && words.every((word) => isStructure(word) || isAdjective(word));
}

/**
 * What was said last beside the open finding, which stays open: its conclusion may still be asked for. «Контуры ровные» goes on
 * with «почки не увеличены», and «20 мм» with «метастаз в S6».
 */
let aside: { of?: number; at: number; says: 'normal' | 'finding' | 'place' | 'next' } | undefined;

/** «Кисты Бейкера нет», but «подостная тоже» is as the finding before it. */
export function isNormal(said: string): boolean {
  const phrase = said.replace(ALSO, '').trim();
  if (phrase !== said && namesPlace(phrase)) return false;
  return saysNormal(phrase) || (!phrase.includes(',') && saysAbsent(normalize(phrase)));
}

/** A longer phrase that holds a pathology's name only mentions it. */
const MOST_WORDS = 7;
export const isShort = (phrase: string): boolean => normalize(phrase).split(' ').length <= MOST_WORDS;

/** The pathology whose card the phrase opens. */
export const openedBy = (region: KbRegion, phrase: string, active = panel.active): string | null =>
  isShort(phrase) ? findPathology(region, phrase, { sections: shownReport()?.sections, active }) : null;

/** The last remark was of something else than the open finding. */
export const isBeside = ({ draft }: Finding): boolean => aside?.of === draft.at;

/** «Разрыв латерального мениска» for «латеральный тоже» behind that of the medial one: another card's name, but for one word. */
export function sameElsewhere(finding: Finding, phrase: string): string | undefined {
  const { region, pathology } = finding;
  if (!ALSO.test(phrase) || isBeside(finding) || isNextOfKind(finding, phrase)) return undefined;
  const place = phrase.replace(ALSO, '').trim();
  const name = wordsOf(namesSaid(pathology, normalize(saidOf(finding)[0]!))[0] ?? pathology.say[0]!);
  for (const i of name.keys()) {
    const text = `${name.toSpliced(i, 1).join(' ')} ${place}`;
    const other = region.pathologies.find(({ id }) => id === openedBy(region, text));
    if (!other || other === pathology) continue;
    const names = namesSaid(other, normalize(text)).sort((one, another) => another.length - one.length);
    return place.includes(' ') ? text : names[0];
  }
  return undefined;
}
/** It was of a finding without a card. */
export const hasFindingAside = (finding: Finding): boolean => isBeside(finding) && aside!.says !== 'normal';

export function goesOnAside(finding: Finding, phrase: string): boolean {
  const { region, pathology, draft } = finding;
  if (!aside || aside.of !== draft.at) return false;
  // A conclusion speaks of all findings again.
  if (shownReport()!.sections[aside.at]?.k) return true;
  if (aside.says === 'next' && isUnnamedNext(finding, phrase)) return false;
  if (aside.says === 'place') {
    aside.says = isNormal(phrase) ? 'normal' : 'finding';
    return true;
  }
  if (namesPlace(phrase)) aside.says = 'place';
  const isElsewhere = sectionOf(phrase, aside.at) !== aside.at;
  // «Хрящ истончён» · «остеофиты до 5 мм» answers an arthrosis again.
  const answers = isElsewhere && !isConfirmed(finding) && answersSign(pathology, phrase);
  if (aside.says !== 'normal') return !answers && !isNamed(pathology, phrase) && !openedBy(region, phrase);
  if (isElsewhere) return false;
  const { set, size, sizeAt } = readOpening(pathology, phrase);
  const isAnswer = size !== null || sizeAt !== undefined || Object.keys(set).length > 0;
  return isNormal(phrase) || (!isAnswer && !POINTS_BACK.test(phrase) && !openedBy(region, phrase, aside.at));
}

/** «На L5-S1 3 мм» need not say again what the finding before it was called; «стеноз канала L5-S1» is none of its kind. */
export const opensNext = ({ region, pathology }: Finding, phrase: string): boolean =>
  (isNamed(pathology, phrase) || onlyPlaces(pathology, phrase) || !namesThing(phrase)) &&
  !lostWords(pathology, region, normalize(phrase)).length;

/** Whether a phrase that speaks of something else has no card of its own. The open one stays for the conclusion then. */
export function isAside(finding: Finding, phrase: string): boolean {
  const isNext = isNextOfKind(finding, phrase) && opensNext(finding, phrase);
  if (!isNormal(phrase) && (isNext || openedBy(finding.region, phrase) !== null)) return false;
  const other = isUnnamedNext(finding, phrase) ? 'next' : 'finding';
  const says = isNormal(phrase) ? 'normal' : namesPlace(phrase) ? 'place' : other;
  aside = { of: finding.draft.at, at: sectionOf(phrase, sectionFor(namesOf(finding))), says };
  return true;
}

/** The doctor turned to another section: what he says there is not of the open finding. */
export function turnAside({ draft }: Finding, at: number, says: 'normal' | 'finding' = 'finding'): void {
  aside = { of: draft.at, at, says };
}

export function endAside(): void {
  aside = undefined;
}
