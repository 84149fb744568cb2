// no-i18n-file: spoken Russian
/** Whether a phrase said beside the open finding speaks of another one, or of another organ. */
import type { Said } from '../../../base/records/assistant.ts';
import type { KbPathology, KbRegion, KbSign } from '../../../base/records/knowledgeBase.ts';
import type { SectionHeading } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { sectionOf } from '../../editor/dictatedSections.ts';
import { PREAMBLE } from '../../editor/openReport.ts';
import { sectionFor } from '../../editor/sections.ts';
import { panel, shownReport } from '../../editor/state.ts';
import { correctedWords } from '../../language/corrections.ts';
import { isFormOf } from '../../language/nearWords.ts';
import { normalize } from '../../language/numbers.ts';
import { goesOn } from '../../placing/anyReport.ts';
import { withCorrectionsApplied } from '../../placing/appliedCorrections.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../../placing/learned.ts';
import { saysNormal, tellsOfFinding } from '../../placing/normal.ts';
import { isAdjective, isPredicate, isPreposition } from '../../placing/wordForms.ts';
import { wordsOf } from '../../placing/words.ts';
import type { AssistChoices } from '../choices.ts';
import { tellsOf } from '../conditions.ts';
import { saysAbsent } from '../denial.ts';
import { canBeAbsent, kwParse } from '../kwParse.ts';
import { findPathology, lostWords, namesSaid } from '../naming.ts';
import { onlySize, withoutSizes } from '../phraseSizes.ts';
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

/** «Эрозии слева до 5 мм» beside a sacroiliitis of both sides, whose card asks for these */
export const beginsWithSign = (finding: Finding, phrase: string): boolean =>
  !isConfirmed(finding) &&
  finding.pathology.signs.some((sign) => canBeAbsent(sign) && tellsOf(sign, wordsOf(phrase)[0] ?? '')) &&
  openedBy(finding.region, phrase) === null;

/**
 * «Протрузия L5-S1 3 мм» beside that of L4-L5, «слева 9 мм» beside the one on the right, «нижний полюс 12 мм» beside one that
 * has its size. «L5-S1» alone corrects the level, and so does «нет, слева».
 */
function isNextOfKind(finding: Finding, phrase: string): boolean {
  const { region, pathology, choices } = finding;
  const { set, size, sizeAt } = readOpening(pathology, phrase);
  if (beginsWithSign(finding, phrase)) return false;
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

/** «Слева», «в S7» and «L4-L5», but not «микрокровоизлияния в ядрах» */
function beginsWithPlace(phrase: string): boolean {
  const [first = ''] = phrase.replace(ALSO, '').trim().split(' ');
  return /\d/.test(first) || [isAdjective, isPreposition, isStructure].some((isIt) => isIt(low(first)));
}

/**
 * «В S7 12 мм с перегородкой» beside a cyst in S4 is of another cyst, and so is «слева 1 степени», but neither «справа без
 * особенностей» nor «справа фолликул 18 мм» is.
 */
const isUnnamedNext = (finding: Finding, phrase: string): boolean =>
  isNextOfKind(finding, phrase) &&
  (readOpening(finding.pathology, phrase).size !== null ||
    ALSO.test(phrase) ||
    answersSign(finding.pathology, phrase)) &&
  !isNormal(phrase) &&
  !isNamed(finding.pathology, phrase) &&
  !lostWords(finding.pathology, finding.region, normalize(phrase)).some(
    (word) => (isThing(word) || (isNoun(word) && !isStructure(word))) && !isAdjective(word),
  ) &&
  beginsWithPlace(phrase);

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
  const to = POINTS_BACK.test(phrase) ? undefined : sectionElsewhere(finding, phrase);
  const lost = lostWords(pathology, region, normalize(phrase));
  return (
    to !== undefined &&
    (lost.length > 0 || !namesPlace(phrase)) &&
    // «В дугласе немного жидкости» behind a hydrosalpinx that was confirmed
    (isAllOf(to, phrase) ||
      !answersSign(pathology, phrase) ||
      lost.some((word) => isConfirmed(finding) || isThing(word)))
  );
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
        (saysNewPlace(pathology, choices, kwParse(pathology, phrase).set) ||
          sectionElsewhere(finding, phrase) !== undefined))
  );
}

/** But «асцит» is a sign of a cirrhosis. */
function namesOtherCard({ region, pathology }: Finding, phrase: string): boolean {
  const setting = { open: pathology, sections: shownReport()!.sections, active: panel.active };
  const id = isShort(phrase) ? findPathology(region, phrase, setting) : null;
  return id !== null && id !== pathology.id;
}

export const speaksOfAnother = (finding: Finding, phrase: string): boolean =>
  correctedWords(phrase) === phrase &&
  // «Распространяется на шейку»
  (actorIn(phrase) !== '' || isConfirmed(finding)) &&
  [namesOtherCard, isNextOfKind, isOtherFinding, isOfAnotherOrgan].some((isIt) => isIt(finding, phrase));

/** «Левая почка» begins a remark: what is said next may be normal, or another finding. «Контуры ровные» says all. */
function namesPlace(phrase: string): boolean {
  const words = wordsOf(phrase);
  const endsInPlace = isStructure(words.at(-1) ?? '') || /^(?:прав|лев)/.test(words.at(-1) ?? '');
  return words.some(isStructure) && endsInPlace && words.every((word) => isStructure(word) || isAdjective(word));
}

/** «Кисты Бейкера нет», but «подостная тоже» is as the finding before it. */
export function isNormal(said: string): boolean {
  const phrase = said.replace(ALSO, '').trim();
  if (phrase !== said && namesPlace(phrase)) return false;
  return saysNormal(phrase) || (!phrase.includes(',') && saysAbsent(normalize(phrase)));
}

/** A longer phrase that holds a pathology's name only mentions it, whatever its sizes. */
const MOST_WORDS = 7;
const isShort = (phrase: string): boolean => withoutSizes(normalize(phrase)).trim().split(/\s+/).length <= MOST_WORDS;

/** The pathology whose card the phrase opens. */
export const openedBy = (region: KbRegion, phrase: string, active = panel.active): string | null =>
  isShort(phrase) ? findPathology(region, phrase, { sections: shownReport()?.sections, active }) : null;

const SIDE = /^с?(?:прав|лев)/;
const SIZE =
  /\s+(?:(?:до|около|размер[а-я]*)\s+)*\d+(?:,\d+)?(?:(?:\s+на\s+\d+(?:,\d+)?)+(?:\s*[мс]м)?|\s*[мс]м|$)(?![а-яё])/gi;

/** «Киста левой почки 9 мм» for «слева тоже 9 мм» behind «киста правой почки 12 мм с перегородкой» */
export function saidElsewhere(told: string, phrase: string): string | undefined {
  const size = phrase.match(SIZE)?.find((one) => phrase.endsWith(one)) ?? '';
  const place = phrase
    .slice(0, phrase.length - size.length)
    .replace(ALSO, '')
    .replace(/ {2,}/g, ' ')
    .trim();
  const { text, fixed } = withCorrectionsApplied(`${told.replace(ALSO, '').split(SIZE)[0]}\nвернее ${place}`);
  const isKept = (word: string) => SIDE.test(word) || wordsOf(text).some((other) => isFormOf(other, word));
  const isWhole = fixed.length > 0 && !text.includes('\n') && wordsOf(place).every(isKept);
  return isWhole && (tellsOfFinding(text) || wordsOf(text).some(isFinding)) ? text + size : undefined;
}

/** The next finding of the open one's kind with its name: «слева 9 мм» and «латеральный тоже» leave it out. */
export function nextOfKind(finding: Finding, phrase: string): string | undefined {
  const { pathology } = finding;
  const isNext = isUnnamedNext(finding, phrase);
  if (!isNext && (!ALSO.test(phrase) || isNormal(phrase) || isNamed(pathology, phrase))) return undefined;
  const same = saidElsewhere(saidOf(finding)[0]!, phrase);
  const [now, before] = [phrase, same ?? ''].map((text) => kwParse(pathology, text).set);
  // «Справа 9 мм» doesn't say that it is in the lower pole, too.
  if (same && Object.keys(before!).every((id) => id in now! || id in placesKept(finding, phrase))) return same;
  const [title = ''] = pathology.name.replace(/ \(.*\)| других/, '').split(',');
  // «Очаг предстательной»
  const names = namesSaid(pathology, normalize(saidOf(finding)[0]!)).filter(
    (one) => !isAdjective(wordsOf(one).at(-1)!),
  );
  const name = names.includes(low(title)) ? title : (names.sort((a, b) => b.length - a.length)[0] ?? title);
  return isNext ? `${name} ${phrase.replace(ALSO, '').replace(/ {2,}/g, ' ').trim()}` : undefined;
}
