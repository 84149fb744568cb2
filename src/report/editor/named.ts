// no-i18n-file: spoken Russian
/** What an order to take something out names: «про пазухи сотри», «сотри последние две», «кисту убери, это сосуд». */
import { asWritten } from '../language/spelling.ts';
import { type Word, wordsIn } from '../placing/changedWords.ts';
import { isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { type SpokenOrder, usualness } from './orders.ts';
import { isNamed, isOneWord, isThing, isTold, namesValue, partsNamed, type Span, withoutParts } from './partsNamed.ts';

/** «Уберите», «стираем», «не пиши», but neither «удалён» nor «рекомендуется удалить» */
const TAKES = [
  '(?:убер|сотр|удал|вычеркн|зачеркн|сним|снес|выкин|выброс|отмен|исключ)и(?:те)?',
  '(?:выкин|забуд|отстав)ь(?:те)?',
  '(?:убир|стир|удал|выч[её]ркив|снима|выкидыв)[ая]?(?:й(?:те)?|ем)',
  '(?:убер|сотр)[её]м|удалим|долой|отставить|отменяется|лишн(?:ее|яя|ие|юю)',
  'не (?:надо|нуж[а-я]+|пиши(?:те)?|пишем)',
].join('|');
/** «Лишнее · убираем» */
const TAKING = new RegExp(
  `(?<![а-яё])(?:(?:${TAKES})(?: (?:пожалуйста|совсем|целиком|отсюда|${TAKES}))*|(?:вы|за)черкнуть|(?<=^про .*)(?:удалить|убрать))(?![а-яё])`,
  'i',
);

const LEAD =
  /^(?:(?:так|ну|а|и|ой|нет|не|стоп|блин|господи|извините|вообще|хотя|давай(?:те)?|пожалуйста|мне|всё-таки|что касается|что я сказал|что|вот|эт[ую]|сказанное)(?: |$))+/i;
const TRAIL =
  /(?:^| )(?:мне|тут|здесь|тогда|пока|пожалуйста|наверное|давай(?:те)?|я бы|вообще|это|ничего|тоже|рано|всё-таки)$/i;
function withoutTalk(text: string): string {
  const own = text.trim().replace(LEAD, '');
  const left = own.replace(TRAIL, '').trim();
  return left === own ? own : withoutTalk(left);
}

/** «Я перемеряю», «это сосуд»: why it goes */
const WHY =
  /(?:^| )(?:это|он[аои]?|е[её]|его|их|я|мы|там|тут|здесь|раз|если|пусть|а|оставь\S*|кому|зря|лечащ\S*|просто|начн\S+|пожалуйста|и (?:на)?пиши\S*)(?= |$).*$/i;
/** «Это предыдущий пациент» */
const OTHER_PATIENT = /(?:^| )(?:это )?(?:из )?(?:предыдущ|прошл|друг|не эт)[а-яё]+ (?:пациент|больн)[а-яё]*/i;

/** Who asks for something else, too, or means one word: «а грыжу сделай 5», «слово простая», «почки из списка». */
const ASKS_MORE =
  /(?:^| )(?:(?:[внз]а?)?(?:пиши|сдела[йе]|постав|добавь|допи|замени|исправ|поменя|верни)|(?:(?<!оставь(?:те)? )только|(?<!про )слово)(?= |$))|из (?:\S+ )?(?:списк|перечн)|оттуда/i;
/** «Буллу оставь, · размер убери» */
const STAYS = /^.* оставь(?:те)?,?(?: а)? /i;
/** «Из второго предложения · по короткой оси» */
const OF_PHRASE = /^(?:из|в) \S+ (?:фраз|предложени|строк|строч)/i;
/** «Всё про почки» and «про почки всё», but not «все диски» */
const ALL = /(?:^| )вс[её](?: это)?(?= (?:про|об?|что|после|начиная|сказанн)|\s*$)/i;
/** «Узи из рекомендаций» */
const FROM_END = /(?:^| )(?:из|в) (заключени|рекомендаци)[а-яё]+/i;

interface Asked {
  /** Each goes: «шейку и купол». */
  names: string[];
  isAll: boolean;
}

function askedBy(order: string): Asked | undefined {
  const found = TAKING.exec(order);
  if (!found) return undefined;
  const before = order.slice(0, found.index).replace(STAYS, '');
  const rest = order.slice(found.index + found[0].length).trim();
  if (ASKS_MORE.test(`${before} ${rest}`)) return undefined;
  // «Про гипофиз сотри, · и про орбиты тоже»
  const [, also] = /^и (.+) тоже$/i.exec(rest) ?? [];
  const first = withoutTalk(before);
  const last = also ? '' : withoutTalk(rest.replace(WHY, ''));
  const isAll = ALL.test(first) || ALL.test(last);
  const [own, behind] = [first, last].map((text) => withoutTalk(text.replace(ALL, ' '))) as [string, string];
  if (OF_PHRASE.test(own)) return { names: [`слова ${behind}`], isAll };
  const isBehind = !own || /^(?:про|об?) /i.test(behind);
  // «У остеофитов и кист · сотри · размеры»
  const value = !isBehind && wordsIn(behind).slice(0, 1).some(namesValue) ? `${behind} ` : '';
  const names = (isBehind ? behind : own).split(/ и | а также |, /).map((one) => value + one);
  return { names: [...names, ...(also ? [also] : [])], isAll };
}

/** What some words name, or the most of them that does while the rest is talk: «это я повторилась, · левый». */
function partsFor(told: string, names: string, isAll: boolean): Span[] {
  const words = names.split(' ');
  const isTalk = (some: readonly string[]) =>
    !wordsIn(some.join(' ')).some(
      (word) => isThing(word) && (/number|level|side/.test(word.kind) || isTold(told, word)),
    );
  for (let length = words.length; length; length--)
    for (let from = 0; from + length <= words.length; from++) {
      const rest = [...words.slice(0, from), ...words.slice(from + length)];
      const parts = isTalk(rest) ? partsNamed(told, words.slice(from, from + length).join(' '), isAll) : [];
      if (parts.length) return parts;
    }
  return [];
}

/** What an order to take something out leaves; undefined for any other order, and where it isn't plain what is meant. */
export function withoutThing(told: string, order: string): string | undefined {
  const [, end = ''] = FROM_END.exec(order) ?? [];
  const from = end ? Math.max(0, told.toLowerCase().lastIndexOf(end)) : 0;
  const asked = askedBy(asWritten(order.replace(FROM_END, '')).replace(OTHER_PATIENT, ' '));
  if (!asked) return undefined;
  const { names, isAll } = asked;
  if (!names.join('')) return isAll ? '' : undefined;
  const own = told.slice(from);
  if (isOneWord(own, names.join(' '))) return undefined;
  const parts = names.map((one) => partsFor(own, one, isAll));
  return parts.every((some) => some.length) ? told.slice(0, from) + withoutParts(own, parts.flat()) : undefined;
}

/** «Глазницы норма», but neither «рано так писать» nor «вместе с уровнем» */
function isReported(text: string): boolean {
  const words = wordsIn(text);
  const isUsual = ({ bare, kind }: Word) => /number|level/.test(kind) || usualness(bare) === 3;
  return words.length > 1 && words.every(isUsual) && words.some(({ bare }) => isStructure(bare) || namesOrgan(bare));
}

/** The words of a breath that ask to take out something that was told, whatever else they were taken for. */
export function takingIn(phrase: string, orders: readonly SpokenOrder[], told: string): Span | undefined {
  const verb = TAKING.exec(phrase);
  if (!verb) return undefined;
  const behind = verb.index + verb[0].length;
  const own = orders.find(({ start, end }) => start < behind && verb.index < end);
  const [before, rest] = [phrase.slice(0, verb.index), phrase.slice(behind)];
  // «Операция не нужна», «тень лишняя», «повторять не надо»
  if (!own && (/^(?:не нуж|лишн)/i.test(verb[0]) || /[а-яё]{3}ть(?![а-яё])/i.test(before))) return undefined;
  const isNext =
    (/^ (?:а|и) /i.test(rest) && ASKS_MORE.test(rest)) ||
    (withoutTalk(before) !== '' && !WHY.test(rest) && !/ тоже$/i.test(rest) && isReported(rest));
  const isOwn = own && own.end > behind && own.end < phrase.length;
  const end = isNext ? behind : isOwn ? own.end : WHY.test(rest) ? phrase.length : Math.max(own?.end ?? 0, behind);
  // «Грыже поставь 60 и · жидкость сотри»
  const [lead = ''] = /^.* (?:а|и) /i.exec(before) ?? [];
  const start = own?.start ?? 0;
  const isOfOrder = wordsIn(phrase.slice(0, start)).every((word) => !isNamed(word) || isTold(told, word));
  const starts = [...(ASKS_MORE.test(lead) ? [lead.length] : isOfOrder ? [0] : []), start];
  // «Сотри всё» clears the section, or the whole free dictation.
  const isNone = own?.asks === 'clear' ? '' : undefined;
  const from = starts.find((one) => ![undefined, isNone].includes(withoutThing(told, phrase.slice(one, end))));
  return from === undefined ? undefined : { start: from, end };
}
