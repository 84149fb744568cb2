// no-i18n-file: spoken Russian
/** An order with all the words that belong to it: what was learned may leave out the rest of a name, which is said in reports, too. */
import type { SectionHeading } from '../../base/records/report.ts';
import { dWords } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { UNIT } from '../language/units.ts';
import { sideOf } from '../placing/changedWords.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { piecesOf } from '../placing/remarks.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from '../placing/wordForms.ts';
import { nominative } from './nominative.ts';
import { ADDING, ADDS, isOrdering, type SpokenOrder, usualness } from './orders.ts';
import { sectionCalled, sectionNamed } from './phrases.ts';
import { isToldIn } from './toldOf.ts';

type Sections = readonly SectionHeading[];

const isThing = (word: string): boolean => !isFinding(word) && (isStructure(word) || isNoun(word) || namesOrgan(word));
const describesThing = (word: string): boolean => isAdjective(word) || isOblique(word);
/** «Кости запястья» */
const isOfThing = (word: string): boolean => /(?:[аяыи]|[ое]в)$/.test(word) && !isPredicate(word) && !isFinding(word);

const LEVEL = /(?:[cls]|th)\d+(?:-(?:[cls]|th)?\d+)?/gi;
const IS_LEVEL = new RegExp(`^${LEVEL.source}$`, 'i');

/** «Сонные артерии справа», «диск L5-S1», but neither «контуры ровные» nor «очаг 5 мм» */
function isName(text: string, sections: Sections): boolean {
  if (sectionCalled(sections, text)) return true;
  const words = dWords(text);
  const isOfName = (word: string, i: number) =>
    isThing(word) || describesThing(word) || (i > 0 && isThing(words[i - 1]!) && isOfThing(word));
  const last = words.at(-1) ?? '';
  const endsName = namesOrgan(last) || (!isAdjective(last) && !isOblique(last));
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
  return name.length > order.names.length ? { ...order, names: name, end: start + name.length } : order;
}

/** «Ахиллово сухожилие · переходим», «жёлчный · пузырь по шаблону», «спинной мозг · и конский хвост по шаблону» */
function withNameBefore(order: SpokenOrder, phrase: string, from: number, sections: Sections): SpokenOrder {
  // «Печень, почки · и всё остальное поставь норму»
  const isRest = order.asks === 'norm' && /остальн/i.test(order.said);
  const at = order.names && !isRest ? phrase.indexOf(order.names, order.start) : order.start;
  const before = phrase.slice(from, at).trim();
  const names = `${before} ${order.names}`.trim();
  const isList = order.asks === 'norm' && isName(before, sections);
  const isOpen = !order.names || / и$/.test(before) || isList || describesThing(dWords(before).at(-1) ?? '');
  const isNamed =
    (isRest && isList) || dWords(before).every(describesThing) || isName(names.replace(/ и /g, ' '), sections);
  if (!before || !isOpen || !isNamed) return order;
  const asks = order.asks === 'norm' ? 'norm' : 'turn';
  return { ...order, asks, names, said: phrase.slice(from, order.end), start: from };
}

/** «Удали последнее предложение» says all that goes. */
export const TAKES_LAST = /(?:^| )(?:последн|предыдущ)[а-яё]+ (?:фраз|предложени|строк)[а-яё]+(?= [а-яё]+$|$)/i;

/** «Разрыв кольца · не пиши», «вычеркни · контроль через год», «сотри про · корешок»: what it speaks of was told before. */
function withToldName(order: SpokenOrder, phrase: string, told: string): SpokenOrder {
  // «Удали последнее предложение · желудочки не расширены»
  if (TAKES_LAST.test(order.said)) return order;
  const rest = phrase.slice(order.end);
  const isTold = (words: string) => isToldIn(told, words);
  // «Сотри кисту · полулунной кости»
  const isOfNamed = dWords(rest).every((word) => !isFinding(word) && (isOblique(word) || isOfThing(word)));
  const name = / (?:про|что)$/.test(order.said) ? longestName(rest, isTold) : isTold(rest) && rest;
  const more = order.names ? isOfNamed && rest : name;
  if (!more) return order;
  const end = order.end + more.length;
  return { ...order, names: (order.names + more).trim(), said: phrase.slice(order.start, end), end };
}

const VALUE = `\\d[\\d.,]*(?: на \\d[\\d.,]*)*(?:\\s?${UNIT})?`;
const REST_OF_VALUE = new RegExp(`^ (?:${VALUE}|${UNIT})$`, 'i');
const ENDS_IN_VALUE = new RegExp(`${VALUE}$`, 'i');

/** «Замени киста на», «не киста, а», «поправь лимфоузлы до» */
export const LEADS_TO_NEW = /^(.*?),? (?:на|а|до(?= \d)) /i;
const BEGINS_WITH_VALUE = new RegExp(`^${VALUE}(?: с половиной)?(?![а-яё])`, 'i');

/** Where the new words of a correction end: «замени скопление на абсцесс · спинной мозг не изменён». */
export function endOfNewWords(said: string): number {
  const [lead, old = ''] = LEADS_TO_NEW.exec(said) ?? [];
  if (!lead || dWords(old).some((word) => word !== 'не' && isPredicate(word))) return said.length;
  const behind = said.slice(lead.length);
  const [was, words] = [old, behind].map((text) => text.split(' ')) as [string[], string[]];
  const first = words.findIndex((word) => !isPreposition(word));
  const isLike = (is: (word: string) => unknown) => is(was.at(-1)!) && is(words[first] ?? '');
  const toFirst = words.slice(0, first + 1).join(' ');
  const plain = BEGINS_WITH_VALUE.exec(behind)?.[0] ?? (isLike(sideOf) ? toFirst : '');
  let end = (plain || (isLike(isAdjective) ? toFirst : piecesOf(behind)[0]!)).length;
  // «2 типа на 3 типа»
  const [again = ''] = /^ \S+/.exec(behind.slice(end)) ?? [];
  if (plain && was.includes(again.trim())) end += again.length;
  const rest = dWords(behind.slice(end));
  const tells = plain ? [isPredicate, isFinding, isStructure, isNoun, isAdjective] : [isPredicate, isFinding];
  const isReported = (word: string) => word.length > 3 && !isOrdering(word) && tells.some((is) => is(word));
  // «Поменяй 7 на 9, я неровно померил» says no more, but «исправь на 8 мм без ограничения диффузии» does.
  const isUsual = plain !== '' && rest.every((word) => usualness(word) > 0);
  const tellsMore = rest.length > 1 && rest[0] !== 'я' && (isUsual || rest.some(isReported));
  return tellsMore ? lead.length + end : said.length;
}

/** «Исправь смещение · бугорка на 8 мм», «последний размер · 11 мм» */
function withNewWords(order: SpokenOrder, phrase: string): SpokenOrder {
  const said = phrase.slice(order.start);
  const isValue = REST_OF_VALUE.test(phrase.slice(order.end));
  // «Вместо стеатоза напиши · гепатоз»
  const isInstead = /(?:^| )вместо /i.test(order.said) && isOrdering(dWords(order.said).at(-1)!);
  const leads = [/ на \S/, / не .* а \S/, ...(order.asks === 'edit' ? [/ до \d/] : [])];
  const isCut = isInstead || leads.some((whole) => whole.test(said) && !whole.test(order.said));
  const whole = isValue || isCut ? { ...order, said, end: phrase.length } : order;
  if (order.asks === 'edit') return whole;
  // «Впиши размер 9 мм»
  const [value] = ENDS_IN_VALUE.exec(whole.said) ?? [];
  return value && whole.end === phrase.length ? { ...whole, asks: 'talk', names: value } : order;
}

/** «Допиши к узлу · плотность 8 единиц», «допиши к очагу в S9 · что» */
const TO_TOLD = new RegExp(`^(?:\\S+ )*?(?:${ADDING})\\S* (?:к|про) (\\S+(?:(?: (?!что )\\S+){1,4}(?= что ))?)`, 'i');
/** «Про шею допиши ещё · что вывихов нет», «узлу допиши · плотный», «там, где отёк, допиши · и книзу» */
const OF_NAMED = new RegExp(
  `^(?:\\S+ )*?(?:(?:(?:к|про) |(?=\\S+[ую] ))(\\S+)(?: \\S+){0,3}?|где (.+?)) (?:${ADDING})\\S*(?: ещ[её])?(?: что)?(?= |$)`,
  'i',
);

/** «В самый конец поставь», «первым пунктом» */
export const WHERE =
  /(?:^| )(?:(?:в|на|под) (?:сам[а-яё]+ )?(?:кон[а-яё]+|начал[а-яё]+|верх|низ)|[а-яё]+(?:ой|ей|ым|им) (?:стро[а-яё]+|пунктом))(?= |$)/i;

/** «Давай · ключицу, цела», «теперь малоберцовую · перелом головки»: only an order speaks so. */
const NOW = /^(?:\S+ )?(?:давай|теперь|дальше)(?:те)? ([а-яё]+(?:у|[ую]ю)(?: [а-яё]+(?:у|[ую]ю))*)(?![а-яё])/i;
/** «К эрозиям прибавь, что», «докинь эмфизему», but not «назад к синусам, добавим» */
const ADDS_WORDS = / что(?= |$)|ь(?:те)? \S+[ую](?= |$)/i;

const AFTER_WORD = new RegExp(`^(?:встав|впи|${ADDING})\\S* после слова (\\S+)(?= \\S)`, 'i');

/** «Подошвенной фасции» */
const AGREES = /(?:[ое]й [а-яё]+[еи]|[ое]му [а-яё]+[ую]|[ыи]м [а-яё]+[ая]м)$/i;

/** Who says no more wants the words behind it written, or else the last measurement. */
const INSERTS = /^(|.* )вставь(?:те)?(?: что)?$/i;

/** `from`: where the order before it ends. `told` was said before this phrase. */
export function withWhole(
  order: SpokenOrder,
  phrase: string,
  from: number,
  sections: Sections,
  told: string,
): SpokenOrder {
  // «Допиши, что» is no talk, «к эрозиям прибавь, что» and «докинь эмфизему» turn to nothing, and none changes other words.
  const mayAdd = /edit|talk/.test(order.asks) || (order.asks === 'turn' && ADDS_WORDS.test(order.said));
  if (mayAdd && ADDS.test(order.said) && !/ слов/i.test(order.said))
    return withWhole({ ...order, asks: 'put' }, phrase, from, sections, told);
  if (/next|talk|turn/.test(order.asks)) {
    const [said = '', name = ''] = NOW.exec(phrase.slice(order.start)) ?? [];
    const isCut = order.names ? order.names.startsWith(`${name} `) : said.startsWith(order.said);
    const isNamed = (word: string) => isThing(word) || (isAdjective(word) && usualness(word) > 0);
    if (name && isCut && !/следующ/i.test(name) && dWords(nominative(name)).every(isNamed))
      return { ...order, asks: 'turn', names: name, said, end: order.start + said.length };
  }
  // «Вставь после слова · полость без перегородок»
  const [behindWord, word] = AFTER_WORD.exec(phrase.slice(order.start)) ?? [];
  if (word) return { ...order, asks: 'put', names: word, said: behindWord!, end: order.start + behindWord!.length };
  // «Перегородка искривлена, вставь · влево», but not «длину сужения вставь»
  const [, own] = (phrase.slice(order.end).trim() && INSERTS.exec(order.said)) || [];
  const isReport =
    order.asks === 'auto'
      ? dWords(own ?? '').some(isPredicate)
      : order.asks === 'size' && (!own || (isAdjective(own.trim()) && /^ и /i.test(phrase.slice(order.end))));
  if (own !== undefined && isReport)
    return { ...order, asks: 'size', names: own.trim(), said: order.said.slice(own.length).trim() };
  switch (order.asks) {
    case 'undo':
      return withToldName(order, phrase, told);
    case 'norm':
      return withNameBefore(order, phrase, from, sections);
    case 'size': {
      // «Вставь размер · выпота в кармане»
      const rest = phrase.slice(order.end).trim();
      return /размер$/.test(order.said) && /^[а-яё]+[аяыи] (?:во?|на) \S+$/i.test(rest)
        ? { ...order, names: rest, said: phrase, end: phrase.length }
        : withNewWords(order, phrase);
    }
    case 'edit': {
      return withNewWords(order, phrase);
    }
    case 'put': {
      // «Допиши к крестцу · без смещения», «добавь в заключение · со значительным отёком»
      const [quality] = / (?:со?|без)(?: .*)?$/i.exec(order.said.slice(order.said.indexOf(order.names))) ?? [];
      if (quality && order.names) {
        const said = order.said.slice(0, -quality.length);
        const names = order.names.replace(quality, '');
        return withWhole({ ...order, names, said, end: order.end - quality.length }, phrase, from, sections, told);
      }
      // «И посоветуй · УЗИ»
      if (!order.names && /(?:совет|рекоменд)уй/i.test(order.said)) return { ...order, names: 'рекомендации' };
      // «Перенеси · разрыв в подостную»
      const [, moved = ''] = /(?:^| )перенес\S+ (\S+)/i.exec(phrase.slice(order.start)) ?? [];
      if (!sections[sectionNamed(sections, order.names)]?.k && isToldIn(told, moved))
        return { ...order, asks: 'edit', said: phrase.slice(order.start), end: phrase.length };
      const behind = phrase.slice(order.start);
      // «Вернись к печени и допиши · к узлу, что»
      const [untilName = '', names = ''] = TO_TOLD.exec(behind) ?? [];
      // «Допиши к наковальне, что» ends there.
      const [that = ''] = / что(?= )/.exec(behind.slice(untilName.length).slice(0, 5)) ?? [];
      if ((that || untilName.length > order.said.length) && isToldIn(told, names)) {
        const said = untilName + that;
        return { ...order, names, said, end: order.start + said.length };
      }
      const isAtEnd = sections[sectionNamed(sections, order.names)]?.k !== undefined;
      const [said, about, place] = (isAtEnd || isToldIn(told, names) ? undefined : OF_NAMED.exec(behind)) ?? [];
      if (said && (about || isToldIn(told, place!)))
        return { ...order, names: about ?? place!, said, end: order.start + said.length };
      // «И добавь · в заключение спондилёз», «в заключение добавь · спондилёз»
      const [lead = ''] =
        (!order.names && (ADDS.test(order.said) ? /^ (?:в )?/i : /^ в /i).exec(phrase.slice(order.end))) || [];
      const title = longestName(order.names || (lead && phrase.slice(order.end + lead.length)), (one) =>
        Boolean(sections[sectionNamed(sections, one)]?.k),
      );
      if (title && !order.names) {
        const end = order.end + lead.length + title.length;
        return { ...order, names: title, said: phrase.slice(order.start, end), end };
      }
      if (title) return { ...order, names: title };
      return order.names ? withTitle(order, phrase, sections) : order;
    }
    case 'next':
    case 'turn': {
      const rest = phrase.slice(order.end).trim();
      // «Дальше · почки»
      if (!order.names && sectionCalled(sections, rest))
        return { ...order, asks: 'turn', names: rest, said: phrase.slice(order.start), end: phrase.length };
      // «К диску · L5-S1»
      const level = order.names && longestName(phrase.slice(order.end), (one) => IS_LEVEL.test(asWritten(one.trim())));
      if (level) {
        const end = order.end + level.length;
        return { ...order, names: order.names + level, said: phrase.slice(order.start, end), end };
      }
      // «К мышцам · без отёка», «к подошвенной · фасции»
      const [state = ''] = / (?:со?|без) .*$/i.exec(order.names) ?? [];
      if (state && order.said.endsWith(state)) {
        const [names, said] = [order.names, order.said].map((text) => text.slice(0, -state.length)) as [string, string];
        return { ...order, names, said, end: order.end - state.length };
      }
      const [noun = ''] = /^ [а-яё]+/i.exec(phrase.slice(order.end)) ?? [];
      if (AGREES.test(order.names + noun) && isThing(noun.trim())) {
        const [names, said] = [order.names + noun, order.said + noun];
        return { ...order, names, said, end: order.end + noun.length };
      }
      const isLast = order.end === phrase.length;
      if (isLast && (!order.names || order.said.startsWith(order.names)))
        return withNameBefore(order, phrase, from, sections);
      return order.names ? withTitle(order, phrase, sections) : order;
    }
    default:
      return /clear|drop/.test(order.asks) ? withTitle(order, phrase, sections) : order;
  }
}
