// no-i18n-file: spoken Russian
/** An order with all the words that belong to it: what was learned may leave out the rest of a name, which is said in reports, too. */
import type { SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { dWords } from '../language/forms.ts';
import { UNIT } from '../language/units.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { isAdjective, isOblique, isPredicate } from '../placing/wordForms.ts';
import type { SpokenOrder } from './orders.ts';
import { sectionNamed } from './phrases.ts';

type Sections = readonly SectionHeading[];

const isThing = (word: string): boolean => !isFinding(word) && (isStructure(word) || isNoun(word) || namesOrgan(word));
const describesThing = (word: string): boolean =>
  isAdjective(word) || isOblique(word) || /^с(?:лева|права)$/.test(word);
/** «Кости запястья» */
const isOfThing = (word: string): boolean => /(?:[аяыи]|[ое]в)$/.test(word) && !isPredicate(word) && !isFinding(word);

const LEVEL = /(?:[cls]|th)\d+(?:-(?:[cls]|th)?\d+)?/gi;

/** «Сонные артерии справа», «диск L5-S1», but neither «контуры ровные» nor «очаг 5 мм» */
export function isName(text: string, sections: Sections): boolean {
  if (sectionNamed(sections, text) >= 0) return true;
  const words = dWords(text);
  const isOfName = (word: string, i: number) =>
    isThing(word) || describesThing(word) || (i > 0 && isThing(words[i - 1]!) && isOfThing(word));
  const last = words.at(-1) ?? '';
  const endsName = !isAdjective(last) && !isOblique(last);
  return words.some(isThing) && words.every(isOfName) && endsName && !/\d/.test(text.replace(LEVEL, ''));
}

/** The longest beginning of a text, in whole words, that is a name. */
export function longestName(text: string, isName: (beginning: string) => boolean): string {
  const ends = Array.from(text.matchAll(/[^\s,.]+/g), ({ 0: word, index }) => index + word.length);
  return text.slice(0, ends.findLast((end) => isName(text.slice(0, end))) ?? 0);
}

/** «К жёлчному · пузырю, стенка 5 мм» */
function withTitle(order: SpokenOrder, phrase: string, sections: Sections): SpokenOrder {
  const start = order.end - order.names.length;
  const name = longestName(phrase.slice(start), (one) => sectionNamed(sections, one) >= 0);
  const isMore = order.said.endsWith(order.names) && name.length > order.names.length;
  return isMore ? { ...order, names: name, end: start + name.length } : order;
}

/** «Теперь сонные · артерии справа» and «дальше · почки», but not «а рекомендации · нейрохирург» */
function withRestOfName(order: SpokenOrder, phrase: string, sections: Sections): SpokenOrder {
  const rest = phrase.slice(order.end).trim();
  if (!rest || sectionNamed(sections, order.names) >= 0 || !isName(rest, sections)) return order;
  const names = `${order.said.endsWith(order.names) ? order.names : ''} ${rest}`.trim();
  return { ...order, asks: 'turn', names, said: phrase.slice(order.start), end: phrase.length };
}

/** «Ахиллово сухожилие · переходим», «жёлчный · пузырь по шаблону», «спинной мозг · и конский хвост по шаблону» */
function withNameBefore(order: SpokenOrder, phrase: string, from: number, sections: Sections): SpokenOrder {
  const at = order.names ? phrase.indexOf(order.names, order.start) : order.start;
  const before = phrase.slice(from, at).trim();
  const names = `${before} ${order.names}`.trim();
  const isOpen = !order.names || / и$/.test(before) || describesThing(dWords(before).at(-1) ?? '');
  const isNamed = dWords(before).every(describesThing) || isName(names.replace(/ и /g, ' '), sections);
  if (!before || !isOpen || /остальн/i.test(order.said) || !isNamed) return order;
  const asks = order.asks === 'norm' ? 'norm' : 'turn';
  return { ...order, asks, names, said: phrase.slice(from, order.end), start: from };
}

/** «В заключение напиши · гемангиома и кисты» */
function withoutReport(order: SpokenOrder): SpokenOrder {
  const place = order.said.indexOf(order.names);
  if (!/(?:^| )(?:во?|ко?|на) $/i.test(order.said.slice(0, place))) return order;
  const at = place + order.names.length;
  const first = Array.from(order.said.slice(at).matchAll(/[а-яё]+/gi)).find(([word]) => isFinding(low(word)));
  const said = first && order.said.slice(0, at + first.index).trimEnd();
  return said ? { ...order, said, end: order.start + said.length } : order;
}

const VALUE = `\\d[\\d.,]*(?:\\s?${UNIT})?`;
const REST_OF_VALUE = new RegExp(`^ (?:${VALUE}|${UNIT})$`, 'i');
const ENDS_IN_VALUE = new RegExp(`${VALUE}$`, 'i');

/** «Исправь смещение · бугорка на 8 мм», «последний размер · 11 мм» */
function withNewWords(order: SpokenOrder, phrase: string): SpokenOrder {
  const said = phrase.slice(order.start);
  const isValue = REST_OF_VALUE.test(phrase.slice(order.end));
  const isCut = [/ на \S/, / не .* а \S/].some((whole) => whole.test(said) && !whole.test(order.said));
  const whole = isValue || isCut ? { ...order, said, end: phrase.length } : order;
  if (order.asks === 'edit') return whole;
  // «Вставь размер, на прошлой МРТ киста» goes on with something else, and «впиши размер 9 мм» says it.
  const [value] = ENDS_IN_VALUE.exec(whole.said) ?? [];
  if (order.said.endsWith(' на') || (value && /(?:последн|перв|втор|трет)/i.test(said)))
    return { ...whole, asks: 'edit' };
  return value && whole.end === phrase.length ? { ...whole, asks: 'talk', names: value } : order;
}

/** `from`: where the order before it ends. */
export function withWhole(order: SpokenOrder, phrase: string, from: number, sections: Sections): SpokenOrder {
  switch (order.asks) {
    case 'norm':
      return withNameBefore(order, phrase, from, sections);
    case 'edit':
    case 'size':
      return withNewWords(order, phrase);
    case 'put':
      return order.names ? withoutReport(withTitle(order, phrase, sections)) : order;
    case 'next':
    case 'turn': {
      const isLast = order.end === phrase.length;
      if (isLast && (!order.names || order.said.startsWith(order.names)))
        return withNameBefore(order, phrase, from, sections);
      return withRestOfName(order.names ? withTitle(order, phrase, sections) : order, phrase, sections);
    }
    default:
      return /clear|drop/.test(order.asks) ? withTitle(order, phrase, sections) : order;
  }
}
