// no-i18n-file: spoken Russian
/** Where a dictated conclusion stands, and whether it is a conclusion at all. */
import type { SectionHeading, SectionKind } from '../../../base/records/report.ts';
import { low, WORD_END, wholeWord } from '../../../base/wordEdges.ts';
import { asSentence, dPlain } from '../../language/forms.ts';
import { withCommas } from '../../placing/commas.ts';
import { isFinding, isNoun, isStructure } from '../../placing/learned.ts';
import { withNameLeading } from '../../placing/nameAhead.ts';
import { namesOrgan } from '../../placing/organNames.ts';
import { asSaid, piecesOf } from '../../placing/remarks.ts';
import { isAdjective, isOblique, isPredicate, OF_PLACE } from '../../placing/wordForms.ts';
import { plainWords } from '../../placing/words.ts';
import { draftSpeech } from '../spokenOrders.ts';
import { areApart, isAdvice, isDiagnosis, namesNoOrgan } from './advice.ts';
import { conclusionHeading } from './conclusionHeading.ts';

export interface ConclusionRange {
  /** Where the word «заключение» stands. */
  start: number;
  end: number;
  /** The words after the heading; may be empty. */
  text: string;
}

const AFTER_HEADING = '(?=[\\s:.,;!?–—-]|$)';
const LEAD = /^(?:[\s:;!?]|[.,](?!\d)|[–—-](?!\s*\d))*/;
const NEXT_HEADING = new RegExp(
  `(?<=^|[.!?;\\n])\\s*(?:рекомендации|описание|анамнез|методика|также в (?:заключение|рекомендации))${AFTER_HEADING}|\\s+рекомендации\\s*:`,
  'i',
);
const SHORT_SENTENCE = /(?<=^|[.!?;\n])\s*([^.!?;:\n]{1,140})(?=[:\n]|\.\s)/g;
const WORD_BEGINNING = /(?<=^|[\s,])[\p{L}\d]/gu;

/** Where the text after the heading goes on with another section. */
function stopOf(rest: string, sections: SectionHeading[]): number {
  const names = new Set(
    sections.flatMap(({ t, k, aliases = [] }) => (k === 'concl' ? [] : [t, ...aliases].map(dPlain))),
  );
  for (const name of names) if (!name || isFinding(name)) names.delete(name);
  const titled = [...rest.matchAll(SHORT_SENTENCE)].find(([, sentence]) => names.has(dPlain(sentence!)));
  const stop = Math.min(NEXT_HEADING.exec(rest)?.index ?? rest.length, titled?.index ?? rest.length);

  // Speech may have only a blank or a comma before «Печень:».
  for (let colon = rest.indexOf(':'); colon >= 0 && colon <= stop; colon = rest.indexOf(':', colon + 1)) {
    const from = Math.max(0, colon - 160);
    const stretch = rest.slice(from, colon);
    const words = dPlain(stretch);
    if (![...names].some((name) => words.endsWith(name))) continue;
    for (const { index } of stretch.matchAll(WORD_BEGINNING))
      if (names.has(dPlain(stretch.slice(index)))) return from + index;
  }
  return stop;
}

/** The last conclusion of a dictation. `isNamed`: only one that was called so. */
export function conclusionRange(
  said: string,
  sections: SectionHeading[] = [],
  isNamed = false,
): ConclusionRange | null {
  const heading = conclusionHeading(said, isNamed);
  if (!heading) return null;
  const rest = said.slice(heading.end).replace(LEAD, '');
  const stop = stopOf(rest, sections);
  const text = rest.slice(0, stop).trim().replace(/,$/, '');
  return { start: heading.start, end: said.length - rest.length + stop, text };
}

/** The dictation without its conclusion. */
export function descriptionSource(said: string, sections: SectionHeading[] = []): string {
  const range = conclusionRange(said, sections);
  return range ? `${said.slice(0, range.start)}\n${said.slice(range.end)}` : said;
}

const EMPTY_OR_ELSEWHERE = /^(?:пусто|пустым)(?:[.!;]|$)|^(?:по\s+)?(?:предыдущ|коллег)/;
const NOT_NOW = new RegExp(
  `^(?:пока\\s+)?не\\s+(?:диктую|пишу|даю|составляю|заполняю|(?:буду|надо|нужно)\\s+(?:диктовать|писать|заполнять|составлять|давать))${WORD_END}`,
);
const DECLINED =
  /^(?:(?:пока\s+)?не\s+(?:буду|надо|нужно|требуется|готово)|остав(?:ь|ьте|ить)\s+(?:пустым|пусто|как\s+есть)|(?:пропусти|отложи|отмени)(?:т[еь])?|отменяю|(?:будет\s+)?(?:позже|потом))$/;

/** Rather a comma too many than two diagnoses that run together. */
const PERHAPS = -1;
/** «Метастазы в лимфоузлы · левое лёгкое · надпочечник и Th8»: a list of what something has spread to. */
function goesOnWithList(sentence: string, next: string): boolean {
  const words = plainWords(sentence);
  const into = words[words.findLastIndex((word) => /^(?:во?|на)$/.test(word)) + 1]!;
  const isWhere = isOblique(into) || (/е$|[ая]х$/.test(into) && !isAdjective(into));
  const isListed = (word: string) => isStructure(word) || namesOrgan(word) || isAdjective(word) || /^и$|§/.test(word);
  return into !== words[0] && !isWhere && plainWords(next).every(isListed);
}

/** «Одним словом, гонартроз» */
const LEAD_IN =
  /^(?:(?:ну|и|а|вот)[\s,]+)*(?:то есть|так что|таким образом|(?:одним )?словом|короче(?: говоря)?|в общем|в итоге|стало быть|значит|получается|выходит|итого?(?: такой)?|вывод)[\s,:]+/i;

/** A breath that only tells why: «для оценки связок», «при нарастании болей», but not «типичные · для саркоидоза» */
const REASON = /(?:^|(?<!(?:[ыо]е|[ыа][йя]|н[аоы]?))\n)(?:для|при|если|чтобы|ввиду|учитывая) [^\n]*$/i;

/** «Учитывая перегородки, вероятнее цистаденома» says what it is. */
const saysNothing = (reason: string): boolean =>
  !plainWords(reason)
    .slice(1)
    .some((word) => isNoun(word) || isAdjective(word) || (isPredicate(word) && !/^если/i.test(reason)));

/** «Для оценки связок · советую МРТ»: the reason belongs to the advice behind it. */
function withReasons(pieces: readonly string[]): string[] {
  const all: string[] = [];
  for (const piece of pieces) {
    const last = all.at(-1) ?? '';
    const at = isAdvice(piece) ? last.search(REASON) : -1;
    if (at >= 0 && saysNothing(last.slice(at).trim()))
      all.splice(-1, 1, ...(at ? [last.slice(0, at)] : []), `${last.slice(at).trim()} ${piece}`);
    else all.push(piece);
  }
  return all;
}

/** Leads a piece that stands in one sentence with the diagnosis before it. */
const BESIDE = ', ';

/**
 * What is said in one breath: «узел щитовидной железы рекомендовано УЗИ», «консультация уролога сопоставление с уровнем ПСА». Who draws breath
 * between diagnoses tells by that what belongs together: «аномалия матки неполная перегородка».
 */
function inBreaths(text: string): string[] {
  const all: string[] = [];
  const hasBreaths = text.trim().includes('\n');
  let end = 0;
  for (const piece of piecesOf(text, areApart)) {
    const start = text.indexOf(piece, end);
    const last = all.at(-1) ?? '';
    const isInBreath = start > 0 && !/[.!?;\n]/.test(text.slice(end - 1, start));
    const goesOn = isAdvice(piece)
      ? all.length > 1 && !isAdvice(last) && namesNoOrgan(piece)
      : isAdvice(last) && !isDiagnosis(piece);
    if (isInBreath && goesOn) all.push(`${all.pop()} ${piece}`);
    else if (isInBreath && hasBreaths && ![piece, last].some((one) => isAdvice(one) || REASON.test(one)))
      all.push(`${BESIDE}${piece}`);
    else all.push(piece);
    end = start + piece.length;
  }
  return all;
}

/** The sentences of a conclusion, which may speak of anything. */
function sentencesSaid(text: string): string[] {
  const sentences: string[] = [];
  for (const part of withReasons(inBreaths(text.replace(LEAD_IN, '')))) {
    const isBeside = part.startsWith(BESIDE);
    const piece = isBeside ? part.slice(BESIDE.length) : part;
    const named = withNameLeading(piece, PERHAPS);
    // «Инородное тело пазухи, периапикальный очаг у 16 зуба» and «свободное внутрисуставное тело, синовит» are two.
    const isList =
      /(?:инородн|свободн|суставн)[а-яё]+ тело/i.test(named) ||
      plainWords(named.split(': ')[1] ?? '').some((word) => OF_PLACE.test(word));
    const sentence = isList ? asSaid(withCommas(piece, PERHAPS)) : named;
    if (sentences.length && (isBeside || goesOnWithList(sentences.at(-1)!, sentence)))
      sentences.push(`${sentences.pop()}, ${sentence}`);
    else sentences.push(sentence);
  }
  return sentences;
}

/** The conclusion that the doctor dictated, as a sentence; empty for none and for remarks such as «пока не диктую». */
export function dictatedConclusion(said: string, sections: SectionHeading[] = []): string {
  const text = conclusionRange(draftSpeech(said).text, sections)?.text ?? '';
  const words = low(text);
  if (!/[\p{L}\d]/u.test(words) || EMPTY_OR_ELSEWHERE.test(words)) return '';
  const firstClause = words.split(/[.!?,;](?!\d)|\n/)[0]!.trim();
  return NOT_NOW.test(firstClause) || DECLINED.test(firstClause)
    ? ''
    : sentencesSaid(text)
        .map((sentence) => asSentence(sentence))
        .join('\n');
}

const MENTION = wholeWord('заключени[еяю]', 'i');

/** Whether the doctor said anything about the conclusion. */
export const mentionsConclusion = (said: string): boolean => MENTION.test(said);

const ALSO_LINES = /^Также в (заключение|рекомендации): (.*)$\n?/gim;

/** Stands in the dictation for what belongs to the conclusion, or to the advice, while the doctor goes on describing. */
export const alsoConcluded = (words: string, k: SectionKind = 'concl'): string =>
  `Также в ${k === 'rec' ? 'рекомендации' : 'заключение'}: ${words}.`;

/** The dictation without these lines, and what they add. */
export function withoutAlsoConcluded(said: string): { text: string; added: string[]; advised: string[] } {
  const lines = [...said.matchAll(ALSO_LINES)];
  const addedTo = (name: string) =>
    lines.flatMap(([, to, words]) => (low(to!) === name ? dictatedConclusion(`Заключение: ${words}`) : []));
  return { text: said.replace(ALSO_LINES, ''), added: addedTo('заключение'), advised: addedTo('рекомендации') };
}
