// no-i18n-file: spoken Russian
/** Puts together what was said of each section, as the doctor would write it: mostly one sentence, wherever he drew breath. */
import { low } from '../../base/wordEdges.ts';
import type { Steps } from '../../base/yielding.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { distinct } from '../language/forms.ts';
import { isSegmentTitle } from '../language/segments.ts';
import { tellsFinding } from './agreement.ts';
import { type Token, tokensOf } from './features.ts';
import { isNamed, isNoun, titles } from './learned.ts';
import { saysNormal } from './normal.ts';
import type { SaidWord, Step } from './path.ts';
import { goesOnWithList, saysMore } from './sameFinding.ts';
import { joined, LINK_AT_END, LINK_AT_START } from './sentence.ts';
import { eachByItself, onlyNames } from './sharedStatement.ts';
import { onlySaysWhere } from './whereabouts.ts';
import { isAdjective, isOblique, isPredicate, isPreposition, OF_PLACE } from './wordForms.ts';
import { wordsOf } from './words.ts';

/** What was said in one breath. */
export interface Breath {
  text: string;
  /** It is one remark, or a part of one. */
  whole?: boolean;
  /** It is one remark and no part of another. */
  apart?: boolean;
}

interface HeardWord extends SaidWord {
  start: number;
  end: number;
  breath: number;
}

export interface Statement {
  text: string;
  /** Its first word. */
  at: number;
  /** It goes on with the sentence before it. */
  followsComma: boolean;
}

const BEGINS_AFTER_STOP = 6;
/** One sentence for two is a smaller fault than half a remark under another organ. */
const IN_ONE_BREATH = -0.5;
/** «Киста 4 см» · «содержит перегородки» could nearly be two remarks, «киста» · «4 см» could not. */
const NEARLY_CUT = -6.2;
/** Within a breath a comma is missing here. */
const SURELY_CUT = -4;
/** Where something was found and something else is normal, it takes less. */
const APART = -5.4;

/** Signs that no word was learned of are said all the same. */
export const tokensIn = (text: string): Token[] => {
  const tokens = tokensOf(text);
  return tokens.length ? tokens : [{ word: '', start: 0, end: text.length }];
};

/** The segments of the spine that a text names. */
export const pairsIn = (text: string): string[] => distinct(factLevels(factText(text)).filter(oneLevel));

const isPlace = (text: string): boolean => onlySaysWhere(tokensIn(text).map(({ word }) => word));

export const saysFinding = (text: string): boolean => wordsOf(text).some(tellsFinding);
/** Something was found, or something is said of an organ. */
const states = (text: string): boolean => wordsOf(text).some((word) => tellsFinding(word) || isPredicate(word));

const knownTitles = new Set(titles.map(low));
const isTitle = (text: string): boolean => isSegmentTitle(text) || knownTitles.has(low(text));

/** «Грыжа с компрессией корешка и стенозом» */
const isSecondWith = (words: readonly string[], at: number): boolean =>
  words[at - 1] === 'и' &&
  /(?:[оеё]м|[ая]ми|ью|[ео]й)$/.test(words[at]!) &&
  !isNoun(words[at]!) &&
  words.lastIndexOf('с', at) >= 0;

/** What is known of each word before anything is read. */
export function wordsSaid(breaths: readonly Breath[]): HeardWord[] {
  const words = breaths.flatMap((breath, n) =>
    tokensIn(breath.text).map((token, i) => ({ ...breath, ...token, breath: n, paused: i === 0 })),
  );
  const plain = words.map(({ word }) => word);
  return words.map(({ word, start, end, breath, paused, whole, apart }, i) => {
    const last = paused ? (breaths[breath - 1]?.text ?? '') : '';
    const isStopped = /[.!?;]\s*$/.test(last);
    return {
      ...{ word, start, end, breath, paused },
      ...(!paused && { bonus: IN_ONE_BREATH }),
      ...(((whole && !paused) || isSecondWith(plain, i)) && { begins: false }),
      // A heading, and not the beginning of a sentence.
      ...(isStopped && (isTitle(last.replace(/[.!?;\s]+$/, '')) ? { begins: true } : { bonus: BEGINS_AFTER_STOP })),
      ...(apart && { begins: paused }),
    };
  });
}

const LEVEL_FIRST = /^(?:(?:на|в) )?(?:уровне |сегменте )?(?:Th|[CLST])\d\d?-(?:Th|[CLST])\d\d?/i;

/** «Протрузия 3 мм» · «на C5-C6» */
const ONLY_LEVEL = new RegExp(`${LEVEL_FIRST.source}$`, 'i');

/** «Отёк в теле Th12» · «грыж нет», and «протрузия L4-L5» · «L5-S1 без грыж» */
const isApart = (text: string, next: string, cut: number): boolean =>
  !goesOnWithList(text, next) &&
  ((cut > APART && !onlyNames(text) && !isPlace(next) && saysNormal(text) !== saysNormal(next)) ||
    // «Очаг справа» · «в верхушках эмфизема»
    (OF_PLACE.test(wordsOf(next)[0] ?? '') && [text, next].every(saysFinding)) ||
    (pairsIn(text).length > 0 && pairsIn(next).some((pair) => !pairsIn(text).includes(pair))) ||
    // «Отверстие сужено» · «на L5-S1 протрузия», but «протрузия» · «на L5-S1»
    (LEVEL_FIRST.test(next) && [text, next.replace(LEVEL_FIRST, '')].every((one) => saysMore(wordsOf(one)))));

/** What stands between what two breaths say of one section. */
function jointOf(text: string, cut: number, next: string): string {
  const [first = ''] = wordsOf(next);
  const tellsOfIt = isPredicate(first);
  const isPlaced = OF_PLACE.test(first);
  // «Не увеличена, без очагов», but «киста без перегородок»
  if (first === 'без') return wordsOf(text).some(isPredicate) ? ', ' : ' ';
  // «Печень увеличена», but «печень: киста»
  if (isTitle(text)) return tellsOfIt ? ' ' : ': ';
  // «Киста с перегородкой», «киста» · «левой почки», «в левой почке» · «киста», «стенка кишки» · «утолщена»
  const goesOn =
    (isPreposition(first) && !isPlaced && !tellsOfIt) ||
    (isOblique(first) && !wordsOf(next).some(isNamed)) ||
    isPlace(next);
  const awaitsMore = (OF_PLACE.test(wordsOf(text)[0] ?? '') && !states(text)) || (tellsOfIt && onlyNames(text));
  if (goesOn || awaitsMore) return ' ';
  // «Грыжа 7 мм, сдавливает корешок»
  if ([text, next].every(states)) return ', ';
  // «У полюса связка толстая», but not «по задней поверхности»
  const isWhole = !isPlaced || wordsOf(next).some((word) => isNamed(word) || isAdjective(word));
  return cut > NEARLY_CUT && isWhole ? ', ' : ' ';
}

/** What was said in one breath, or its part. */
interface Piece {
  text: string;
  cut: number;
}

const whole = (pieces: readonly Piece[]): string =>
  pieces.map(({ text }) => text).reduce((text, next, i) => joined(text, jointOf(text, pieces[i]!.cut, next), next));

/** «Киста левой почки» · «в правой почке» · «конкремент» */
const isOfNext = (text: readonly Piece[], next: Piece): boolean =>
  text.length > 1 &&
  isPlace(text.at(-1)!.text) &&
  next.cut < text.at(-1)!.cut &&
  [whole(text.slice(0, -1)), next.text].every(saysFinding);

/** `path`: the reading of `words`. `sectionAt`: the section that it finds for a word. */
export function* statementsIn(
  breaths: readonly Breath[],
  words: readonly HeardWord[],
  path: readonly Step[],
  sectionAt: (word: number) => number,
): Steps<Statement[]> {
  /** A part of a breath. «Разрыв мениска, выпот» needs a comma where the doctor drew none. */
  function withCommas(from: number, to: number, start: number, end?: number): string {
    const { text } = breaths[words[from]!.breath]!;
    const said = text.slice(start, end).trim();
    if (/[,;:.](?!\d)/.test(said)) return said;
    const isEnd = (at: number) =>
      path[at]!.cut > SURELY_CUT &&
      !isPreposition(words[at - 1]!.word) &&
      [text.slice(start, words[at]!.start), text.slice(words[at]!.start, end)].every(states);
    const ends = words.flatMap(({ start: at }, i) => (i > from + 1 && i < to && isEnd(i) ? [at] : []));
    return [start, ...ends].map((at, n) => text.slice(at, ends[n] ?? end).trim()).join(', ');
  }

  /** What was said from one word to another, with all that stands between them. */
  function textsOf(from: number, to = words.length): string[] {
    const texts: Piece[][] = [];
    for (let i = from; i < to; ) {
      const { breath } = words[i]!;
      const last = words.findLastIndex((word, at) => at < to && word.breath === breath);
      const start = words[i - 1]?.breath === breath ? words[i]!.start : 0;
      const next = words[last + 1];
      const isCutOff = next?.breath === breath;
      const said = withCommas(i, last, start, isCutOff ? next.start : undefined);
      const piece = { text: isCutOff ? said.replace(LINK_AT_END, '') : said, cut: path[i]!.cut };
      const text = texts.at(-1);
      if (!text || isApart(whole(text), piece.text, piece.cut)) texts.push([piece]);
      else if (isOfNext(text, piece)) texts.push([text.pop()!, piece]);
      else text.push(piece);
      i = last + 1;
    }
    // «Грыжа 4 мм» · «выбухание 2 мм» · «на C6-C7»
    for (const [n, text] of texts.entries())
      if (n > 0 && texts[n - 1]!.length > 1 && isPlace(whole(text))) text.unshift(texts[n - 1]!.pop()!);
    return texts.map(whole);
  }

  /** «Печень и» · «селезёнка увеличены»: each by itself, where they have sections of their own. */
  function statementsOf(starts: readonly number[], end = words.length): string[][] {
    const last = starts.at(-1)!;
    const isOfSeveral = distinct(starts.map(sectionAt)).length > 1;
    const named = starts.slice(0, -1).map((start, n) => textsOf(start, starts[n + 1]).join(' '));
    // What comes a breath after «увеличены» is said of the spleen alone.
    const ends = [...words.keys()].filter((at) => at > last && (at === end || (at < end && words[at]!.paused)));
    for (const said of isOfSeveral ? [...ends, end] : []) {
      const each = eachByItself([...named, textsOf(last, said).join(' ')]);
      if (each) return each.map((text, n) => [text, ...(n === named.length ? textsOf(said, end) : [])]);
    }
    return [textsOf(starts[0]!, end)];
  }

  const followsComma = (at: number): boolean => {
    const { breath, paused } = words[at]!;
    return at > 0 && !paused && breaths[breath]!.text.slice(words[at - 1]!.end).startsWith(',');
  };

  const starts = path.flatMap(({ begins }, i) => (begins || i === 0 ? [i] : []));
  const goesOn = (n: number) => !words[starts[n]!]!.paused && onlyNames(textsOf(starts[n - 1]!, starts[n]).join(' '));
  const firsts = starts.flatMap((_, n) => (n === 0 || !goesOn(n) ? [n] : []));
  const statements: Statement[] = [];
  for (const [n, first] of firsts.entries()) {
    yield;
    const own = starts.slice(first, firsts[n + 1]);
    for (const [i, texts] of statementsOf(own, starts[firsts[n + 1] ?? starts.length]).entries())
      for (const text of texts) {
        const [at, last] = [own[i]!, statements.at(-1)];
        if (last && goesOnWithList(last.text, text)) last.text = joined(last.text, ', ', text);
        else if (last && ONLY_LEVEL.test(text) && !pairsIn(last.text).length) last.text = joined(last.text, ' ', text);
        else statements.push({ text: text.replace(LINK_AT_START, ''), at, followsComma: followsComma(at) });
      }
  }
  return statements;
}
