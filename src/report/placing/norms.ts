// no-i18n-file: spoken Russian
/** What is only called normal needn't be written: the ready text says it, as long as that stands. */
import { low } from '../../base/wordEdges.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { contradiction } from '../templates/contradiction.ts';
import { UNTRUE } from '../templates/contradictionTraits.ts';
import { saysNormal, tellsOfFinding } from './normal.ts';
import { namesOrgan } from './organNames.ts';
import type { PlacedRemark } from './reportReader.ts';
import { type KnownSection, WHOLE_STUDY } from './reportSubjects.ts';
import { plainOfTemplate } from './titles.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';
import { plainWords } from './words.ts';

export interface ReadRemark extends PlacedRemark {
  /** «Почки норма» */
  isNorm: boolean;
}

const stemsOf = (text: string): string[] =>
  plainWords(text).flatMap((word) => (isPreposition(word) ? [] : word.slice(0, 5)));
const NORMAL = /^(?:норм|особе|обычн|измен|цел(?!ост)|интакт|чист|видим|увели|разме|патол)/;
/** «Без очагов» and «обычные», but not «без метастазов»: whoever looks for them has to read of them. */
const isUsual = (said: string, ready: string): boolean =>
  stemsOf(said).every((stem) => NORMAL.test(stem) || low(ready).includes(stem));

/** «Не увеличены», «без очагов», «в норме», «обычной формы» */
const tells = (word: string): boolean =>
  isPredicate(word) || /^(?:без|в|по|со?|на|при|норма|нет|тоже|(?:обычн|правильн)(?:ой|ых))$/.test(word);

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
  const [adjective = '', ...noun] = next.split(' ');
  const isShared = isAdjective(name.split(' ').at(-1)!) && isAdjective(adjective) && PLURAL.test(noun.at(-1) ?? '');
  return isShared ? [name, ...noun].join(' ') : name;
}

/** «Анкилоза и отёка не видно» names no organs. */
const IS_ABSENT = / (?:нет|не (?:видно|выявлен|определя|обнаружен|отмеча|получен)[а-яё]*)$/i;
/** «В печени и поджелудочной железе очагов нет» */
const ABSENT_IN = /^во? ((?:(?! и )[^,])+) и (?:во? )?((?:(?! и )[^,])+?) ((?:[а-яё]+[ыи]х )*[а-яё]+ нет)$/i;

/** What is called normal in «печень и почки обычные» and «мениски целые, крестообразные связки тоже» */
function calledNormal(text: string): CalledNormal[] {
  if (!saysNormal(text)) return [];
  const [, first, second, said] = ABSENT_IN.exec(text) ?? [];
  if (said) return [first!, second!].map((whole) => ({ name: `в ${whole}`, whole, said }));
  if (IS_ABSENT.test(text.split(', ', 1)[0]!)) return [];
  const called: CalledNormal[] = [];
  let names: string[] = [];
  for (const [, link = '', part = ''] of text.matchAll(/(^|,? и |, )(.+?)(?=,? и |, |$)/g)) {
    const words = part.split(' ');
    const at = words.findIndex((word, i) => tells(word) || (i > 0 && isAdjective(word) && !isAdjective(words[i - 1]!)));
    // «Печень и почки обычных размеров, с ровными контурами»
    const isOfSeveral = called.length > 1 || /^об[ае] |[ыи]е?$/.test(called[0]?.whole ?? '');
    if (isOfSeveral && !names.length && !words.some(namesOrgan)) {
      for (const one of called) one.said += `${link}${part}`;
      continue;
    }
    // «Не увеличена, не уплотнена» tells more.
    if (!at) return [];
    const name = words.slice(0, at < 0 ? undefined : at).join(' ');
    // «Высота тел и дисков сохранена» and «просвет глотки и гортани не сужен» speak of one thing.
    const [thing = '', of] = (names[0] ?? '').split(' ').map(low);
    if (of && !isAdjective(thing) && !namesOrgan(thing)) return [];
    names.push(name);
    if (at < 0) continue;
    const said = words
      .slice(at)
      .join(' ')
      .replace(/^тоже (?=.)/, '');
    const last = called[0]?.said ?? said;
    // «Поджелудочная обычная, проток не расширен» speaks of one organ.
    if (said !== 'тоже' && said !== last) return [];
    // «Общие, внутренние и наружные сонные артерии»
    const whole = names.reduceRight<string[]>((all, name) => [withNoun(low(name), all[0]), ...all], []);
    called.push(...names.map((name, i) => ({ name: low(name), whole: whole[i]!, said: last })));
    names = [];
  }
  return names.length ? [] : called;
}

/** Of one organ this is said as of several. */
const OF_ANY_NUMBER = /^(?:без|в|по|со?|на|при|(?:[а-яё]+[ыи]х )*[а-яё]+ нет|обычн(?:ой|ых)|правильной)(?: |$)/;
/** «Не изменены», «обычные» */
const SAYS_NORMAL = /^(?:не измен|обычн|норм|цел|интактн)[а-яё]*$/;
const OF_SEVERAL = /^(не )?([а-яё]+(?:[её]н|ан|ят|ут))ы$/;

/** «Печень не увеличена», «мочевой пузырь не увеличен» */
const endingFor = (name: string): string =>
  /[ое]$/.test(name) ? 'о' : /(?:[ая]|(?<!пузыр|корен)ь)$/.test(name) ? 'а' : '';

/** «Крестообразные и боковые связки целы» says that the first are «целы», «печень и почки не увеличены» that the liver is «не увеличена». */
function calledAlone({ name, whole, said }: CalledNormal, title: string): string | undefined {
  if (name === `в ${whole}`) return `${name} ${said}`;
  // «Мениски без разрывов» is told of either under its own title.
  const isInTitle = plainWords(title).some((word) => isFormOf(word, whole));
  if (isInTitle && PLURAL.test(whole) && OF_ANY_NUMBER.test(said)) return said;
  const isPlural = (word: string) => !isAdjective(word) || PLURAL.test(word);
  if (PLURAL.test(whole)) return whole.split(' ').every(isPlural) ? `${whole} ${said}` : undefined;
  if (OF_ANY_NUMBER.test(said) && !/(?:[мн]|[ая]т|цел)ы(?![а-яё])/.test(said)) return `${name} ${said}`;
  const [, not = '', participle] = OF_SEVERAL.exec(said) ?? [];
  if (participle) return `${name} ${not}${participle}${endingFor(name)}`;
  return SAYS_NORMAL.test(said) ? `${name} без особенностей` : undefined;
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

  /** «Мениски» and «оба мениска» are those of both sections. */
  function sectionsFor({ whole }: CalledNormal): number[] {
    const name = whole.replace(/^об[ае] /, '');
    const isOwn = ({ t, k }: KnownSection) => !k && plainWords(t).some((word) => isFormOf(word, name));
    const isOfAll = name !== whole || PLURAL.test(whole);
    const all = isOfAll ? sections.flatMap((section, at) => (isOwn(section) ? at : [])) : [];
    return all.length > 1 ? all : [sectionFor(whole)];
  }

  /** The organs of several sections that a remark only calls normal, as does the ready text of each. */
  function organsIn({ text, to }: ReadRemark): (CalledNormal & { to: number })[] {
    const organs = calledNormal(text).flatMap((one) => sectionsFor(one).map((to) => ({ ...one, to })));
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
    if (isBeside && listed[i]!.length) {
      const told = listed[i]!.filter((one) => isTold(one.to) || !isUsual(one.said, sections[one.to]!.x ?? ''));
      const alone = told.flatMap((one) => ({ text: calledAlone(one, sections[one.to]!.t) ?? '', to: one.to }));
      return alone.every((one) => one.text) ? alone : [{ text, to }];
    }
    if (!isNorm || to < 0) return [{ text, to }];
    return isNormalBefore(to) && !isTold(to)
      ? [{ text, to: WHOLE_STUDY }]
      : [{ text: text.replace(/ (?:норма|тоже)$/, ' без особенностей'), to }];
  });
}
