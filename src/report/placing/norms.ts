// no-i18n-file: spoken Russian
/** What is only called normal needn't be written: the ready text says it, as long as that stands. */
import { lazily } from '../../base/lazily.ts';
import type { ReportTemplate } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import { contradiction } from '../templates/contradiction.ts';
import { UNTRUE } from '../templates/contradictionTraits.ts';
import templates from '../templates/templates.json';
import { isNoun } from './learned.ts';
import { saysNormal, tellsOfFinding } from './normal.ts';
import type { PlacedRemark } from './reportReader.ts';
import { type KnownSection, WHOLE_STUDY } from './reportSubjects.ts';
import { plainOfTemplate } from './titles.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';
import { plainWords } from './words.ts';

export interface ReadRemark extends PlacedRemark {
  /** «Почки норма» */
  isNorm: boolean;
}

/** What several ready sentences say, by the beginnings of their words. */
const usual = lazily(() => {
  const texts = (templates as ReportTemplate[]).flatMap(({ sections }) => sections.map(({ k, x }) => (k ? '' : x)));
  const counts = new Map<string, number>();
  for (const sentence of distinct(texts.flatMap((text) => sentencesOf(plainOfTemplate(text)))))
    for (const stem of distinct(stemsOf(sentence))) counts.set(stem, (counts.get(stem) ?? 0) + 1);
  return counts;
});
const SEVERAL = 3;
const stemsOf = (text: string): string[] =>
  plainWords(text).flatMap((word) => (isPreposition(word) ? [] : word.slice(0, 5)));
const NORMAL = /^(?:норм|цел(?!ост)|интакт|чист|видим|повре)/;
/** «Без очагов» and «обычные», but not «без метастазов»: whoever looks for them has to read of them. */
const isUsual = (said: string): boolean =>
  stemsOf(said).every((stem) => NORMAL.test(stem) || (usual().get(stem) ?? 0) >= SEVERAL);

/** «Не увеличены», «без очагов», «в норме», «по возрасту» */
const tells = (word: string): boolean => isPredicate(word) || /^(?:без|в|по|норма|нет|тоже)$/.test(word);

/** An organ, and what is said of it and of the others in its list. */
interface CalledNormal {
  name: string;
  /** With the noun that it shares with the next one. */
  whole: string;
  said: string;
}

const PLURAL = /[ыи]е?$/;
/** «Крестообразные» of «крестообразные и боковые связки», «воротная» of «воротная и селезёночная вены» */
function withNoun(name: string, next = ''): string {
  const [adjective = '', noun = ''] = next.split(' ');
  const isShared = isAdjective(name.split(' ').at(-1)!) && isAdjective(adjective) && PLURAL.test(noun);
  return isShared ? `${name} ${noun}` : name;
}

/** What is called normal in «печень и почки обычные» and «мениски целые, крестообразные связки тоже» */
function calledNormal(text: string): CalledNormal[] {
  if (!saysNormal(text)) return [];
  const called: CalledNormal[] = [];
  let names: string[] = [];
  let last = '';
  for (const part of text.split(/,? и |, /)) {
    const words = part.split(' ');
    const at = words.findIndex((word, i) => tells(word) || (i > 0 && isAdjective(word) && !isAdjective(words[i - 1]!)));
    // «Не увеличена, не уплотнена» tells more.
    if (!at) return [];
    const name = words.slice(0, at < 0 ? undefined : at).join(' ');
    // «Высота тел и дисков сохранена» speaks of one thing.
    if (names.length && isNoun(names[0]!.split(' ', 1)[0]!) && /^\S+(?:ов|ев|ей|[ыи]х)(?: |$)/.test(name)) return [];
    names.push(name);
    if (at < 0) continue;
    const said = words
      .slice(at)
      .join(' ')
      .replace(/^тоже (?=.)/, '');
    // «Поджелудочная обычная, проток не расширен» speaks of one organ.
    if (last && said !== 'тоже' && said !== last) return [];
    last ||= said;
    called.push(...names.map((name, i) => ({ name: low(name), whole: withNoun(low(name), names[i + 1]), said: last })));
    names = [];
  }
  return names.length ? [] : called;
}

/** Of one organ this is said as of several. */
const OF_ANY_NUMBER = /^(?:без|в|по|нет)(?: |$)/;

/** «Крестообразные и боковые связки целы» says that the first are «целы», but «печень и почки обычные» has no form for the liver alone. */
function calledAlone({ name, whole, said }: CalledNormal): string {
  const own = PLURAL.test(name) ? whole : name;
  return `${own} ${OF_ANY_NUMBER.test(said) || [name, said].every((one) => PLURAL.test(one)) ? said : 'без особенностей'}`;
}

/** `suits` tells where something is described. */
export function withoutNorms(
  remarks: readonly ReadRemark[],
  sections: readonly KnownSection[],
  suits: (text: string) => readonly { to: number; share: number }[],
): PlacedRemark[] {
  const isNormalBefore = (at: number): boolean => {
    const { x = '', off } = sections[at] ?? {};
    const sentences = off ? [] : sentencesOf(plainOfTemplate(x));
    return sentences.length > 0 && !sentences.some(tellsOfFinding);
  };

  /** Whether a section names an organ, or its ready text does. */
  function tellsOf(at: number, name: string): boolean {
    const { t = '', aliases = [], x = '' } = sections[at] ?? {};
    const title = low([t, ...aliases].join(' '));
    const words = plainWords(name);
    return words.every((word, i) => {
      const stem = word.slice(0, 5);
      // «Боковые связки», but «поджелудочная» stands for the organ.
      if (isAdjective(word) && i < words.length - 1) return true;
      return !isAdjective(word) && `${title} ${low(x)}`.includes(stem);
    });
  }

  /** «Поджелудка» is known by the title. */
  function sectionFor(name: string): number {
    const { to } = suits(name)[0]!;
    const isTitle = ({ t }: KnownSection) => plainWords(name).every((word) => low(t).includes(word.slice(0, 5)));
    return tellsOf(to, name) ? to : sections.findIndex(isTitle);
  }

  /** The organs of several sections that a remark only calls normal, as does the ready text of each. */
  function organsIn({ text, to }: ReadRemark): (CalledNormal & { to: number })[] {
    const called = calledNormal(text);
    const organs = called.every(({ said }) => isUsual(said))
      ? called.map((one) => ({ ...one, to: sectionFor(one.whole) }))
      : [];
    const own = distinct(organs.map((organ) => organ.to));
    return own.length > 1 && own.includes(to) && own.every(isNormalBefore) ? organs : [];
  }

  const listed = remarks.map(organsIn);
  const others = remarks.filter(({ isNorm }, i) => !isNorm && !listed[i]!.length);
  /** Whether the ready text may give way to a finding, wherever that is told of. */
  const isDoubted = ({ text }: ReadRemark, at: number): boolean => {
    const { t, x = '' } = sections[at]!;
    const share = suits(text).find(({ to }) => to === at)?.share ?? 0;
    const ready = sentencesOf(plainOfTemplate(x));
    return !saysNormal(text) && ready.some((sentence) => contradiction(text, t, sentence, share) > UNTRUE);
  };
  const isTold = (at: number) => others.some((one) => one.to === at || isDoubted(one, at));
  // What is said of some organs alone concludes nothing for the whole study.
  const isBeside = others.some(({ to }) => to >= 0);
  return remarks.flatMap(({ text, to, isNorm }, i): PlacedRemark[] => {
    if (isBeside && listed[i]!.length)
      return listed[i]!.flatMap((one) => (isTold(one.to) ? { text: calledAlone(one), to: one.to } : []));
    if (!isNorm || to < 0) return [{ text, to }];
    return isNormalBefore(to) && !isTold(to)
      ? [{ text, to: WHOLE_STUDY }]
      : [{ text: text.replace(/ (?:норма|тоже)$/, ' без особенностей'), to }];
  });
}
