// no-i18n-file: spoken Russian
/** What is only called normal needn't be written: the ready text says it, as long as that stands. */
import { low } from '../../base/wordEdges.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import { tellsOfFinding } from './normal.ts';
import { namesOrgan } from './organNames.ts';
import type { PlacedRemark } from './reportReader.ts';
import { type KnownSection, WHOLE_STUDY } from './reportSubjects.ts';
import { plainOfTemplate } from './titles.ts';
import { isAdjective } from './wordForms.ts';
import { plainWords } from './words.ts';

export interface ReadRemark extends PlacedRemark {
  /** «Почки норма» */
  isNorm: boolean;
}

/** «Не увеличены» tells more, and «без изменений» may compare with an earlier study. */
const ONLY_NORMAL =
  / (?:без (?:особенностей|патологии|патологических изменений)|не измен[её]н[аоы]?|в норме|норма|(?:нормальн|обычн)(?:ый|ая|ое|ые)|цел(?:ая|ое|ые|ый|[аоы])?|интактн[аоы])(?=,|$)/i;

/** What is called normal in «печень и почки обычные» and «мениски целые, крестообразные связки тоже» */
function calledNormal(text: string): string[] {
  const [first = '', ...others] = text.split(ONLY_NORMAL);
  const names = [first, ...others.map((more) => more.replace(/ тоже$/, ''))].join('');
  return others.length ? names.split(/,? и |, /) : [];
}

/** Of one organ this is said as of several. */
const OF_ANY_NUMBER = /^ (?:без|в) /;
const PLURAL = /[ыи]е?$/;

/** «Крестообразные и боковые связки целы» says that the first are «целы», but «печень и почки обычные» has no form for the liver alone. */
function calledAlone(name: string, text: string): string {
  const [said = ''] = ONLY_NORMAL.exec(text.slice(text.indexOf(name))) ?? ONLY_NORMAL.exec(text) ?? [];
  const suits = OF_ANY_NUMBER.test(said) || [name, said].every((one) => PLURAL.test(one));
  return `${name}${suits ? said : ' без особенностей'}`;
}

/** `sectionOf` tells where an organ is described. */
export function withoutNorms(
  remarks: readonly ReadRemark[],
  sections: readonly KnownSection[],
  sectionOf: (name: string) => number,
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
      return namesOrgan(word) ? `${title} ${low(x)}`.includes(stem) : !isAdjective(word) && title.includes(stem);
    });
  }

  /** «Поджелудка» is known by the title. */
  function sectionFor(name: string): number {
    const to = sectionOf(name);
    const isTitle = ({ t }: KnownSection) => plainWords(name).every((word) => low(t).includes(word.slice(0, 5)));
    return tellsOf(to, name) ? to : sections.findIndex(isTitle);
  }

  /** The organs of several sections that a remark only calls normal, as does the ready text of each. */
  function organsIn({ text, to }: ReadRemark): { name: string; to: number }[] {
    const organs = calledNormal(text).map((name) => ({ name, to: sectionFor(name) }));
    const own = distinct(organs.map((organ) => organ.to));
    return own.length > 1 && own.includes(to) && own.every(isNormalBefore) ? organs : [];
  }

  const listed = remarks.map(organsIn);
  const others = remarks.filter(({ isNorm }, i) => !isNorm && !listed[i]!.length);
  const isTold = (at: number) => others.some(({ to }) => to === at);
  // What is said of some organs alone concludes nothing for the whole study.
  const isBeside = others.some(({ to }) => to >= 0);
  return remarks.flatMap(({ text, to, isNorm }, i): PlacedRemark[] => {
    if (isBeside && listed[i]!.length)
      return listed[i]!.flatMap(({ name, to }) => (isTold(to) ? { text: calledAlone(name, text), to } : []));
    if (!isNorm || to < 0) return [{ text, to }];
    return isNormalBefore(to) && !isTold(to)
      ? [{ text, to: WHOLE_STUDY }]
      : [{ text: text.replace(/ (?:норма|тоже)$/, ' без особенностей'), to }];
  });
}
