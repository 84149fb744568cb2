// no-i18n-file: spoken Russian
/** What words ask of the program, whatever else is said with them. */
import { low } from '../../base/wordEdges.ts';

/** «Сотри», «отменяй», «вернёмся»: no report speaks to anybody. */
const asks = (verbs: string): string => `(?:${verbs})(?:и|й|ь|ю|ем|им)(?:те|ся|сь)?`;

const patterns = <Name extends string>(words: Record<Name, string>) =>
  Object.entries<string>(words).map(([name, one]) => [name as Name, new RegExp(`^(?:${one})$`)] as const);

/**
 * What a word asks for. Thousands of real reports have none of those with an exclamation mark. The others are orders only beside
 * these, and where nothing else is said.
 */
const ROLES = patterns({
  'undo!': `${asks('отменя?|сотр|стира|удал|убира?|убер|выреж|вычерк(?:н|ива)|зачеркн|сним|забуд')}|стереть|отставить`,
  'clear!': `${asks('п?очист')}|очистить`,
  'insert!': `${asks('встав|подстав|добав|допиш|впиш|внес')}|вставить|вставка|автотекст`,
  'line!': 'стро(?:к|чк)[а-я]+|абзац[а-я]*|параграф|энтер',
  'wait, bring!': 'верни(?:те)?|вернуть',
  'turn!': `${asks('верн|возвраща|перейд|переход|перескоч|перенес|переключ|отмота|ид|пойд|двига|начина|дава')}|перейти|вернуться|поехали|пошли|вернусь|перехожу|начну`,
  'turn, section!': 'раздел[уе]?|секци[яюи]|пункту?|граф[ауе]',
  'template!': 'шаблон[уае]?',
  'wait!': 'пауз[ау]',
  'stop!': `${asks('законч|заканчива|заверша|(?:при)?останов|выключ')}|закончил[аи]?|закончить|хватит|диктовк[ауи]|запис[ьи]|микрофон`,
  'keep!': asks('остав'),
  'write!': `${asks('пиш|напиш|запиш|записыва|скаж|постав|сдела|продолжа?')}|писать|пишу|диктую`,
  undo: 'отмен(?:а|у|ить?|ил[аи]?)?|удалить|убрать',
  wait: `продолжить|подумаю|перерыв|минут(?:к?у|очку)|секунд(?:у|очку)|${asks('подожд|погод')}`,
  stop: 'стоп',
  'talk, stop': 'конец',
  'turn, section': 'сегменту?|раздела',
  part: 'отдел|орган|зона|структура|область',
  word: 'слово|число',
  fresh: 'нов(?:ый|ая|ой|ую|ого)|красн(?:ая|ой)|с',
  'next, onward': 'дальше|далее|теперь',
  next: 'следующ(?:ий|ее|ая|ему|его|ую)|очередной',
  'prev, back': 'назад|обратно',
  prev: 'предыдущ(?:ий|его|ему)|прошлый',
  norm: 'норм[ау]',
  size: 'размер(?:ы|а|ом)?|измерени[ея]|замер',
  measure: 'угол|диаметр|расстояние|(?:длин|ширин|толщин|высот)[ау]',
  rest: 'все|текст|остальн(?:ое|ом|ые|ому|ых)',
  last: 'последн[а-я]+|предыдущ(?:ее|ую)|эт(?:о|у|от|ом)|его|ее|лишнее|фраз[уы]|предложение|вставку|дв(?:а|е|ух)|то',
  without: 'без',
  not: 'нет|не|неверно|неправильно|надо',
  link: 'по|как|в|во|на|из|к|ко|вперед|ниже',
  talk: `и|а|ну|так|вот|что|э+|ой|ай|ах|ага|да|сюда|туда|здесь|тут|же|сейчас|будет|потом|сначала|заново|весь|готово|ладно|хорошо|плану|списку|порядку|говорю|сказал|ты|устал|таки|посмотрю|будьте|добры|слушай|слушайте|значит|итак|пожалуйста|спасибо|прошу|можно|компьютер|курсор|текущий|${asks('начн')}`,
});

/** What some words ask for together, in whatever order they are said. The first that fits counts. */
const TOGETHER = [
  ['keep', /keep/],
  ['edit', /undo/, /word/],
  ['size', /insert/, /size|measure/],
  ['undo', /undo/, /line/],
  ['line', /line/],
  ['drop', /undo|without/, /template|norm/],
  ['norm', /turn!|bring/, /template|norm/],
  /** The other sections have their ready text already. */
  ['keep', /template/],
  ['keep', /rest/, /norm/],
  ['clear', /undo|clear/, /section/],
  ['undo', /undo|clear/, /last/],
  ['clear', /undo/, /rest/],
  ['undo', /not/, /write/],
  ['wait', /bring/, /back/],
  ['turn', /back/, /link/],
  ['next', /fresh/, /section/],
  ['put', /write/, /link/],
] as const;
/** What else a role asks for by itself. */
const ALONE = ['insert', 'clear', 'undo', 'prev', 'wait', 'next', 'turn', 'stop', 'norm', 'size'] as const;

/** What is said to the assistant, and what nothing does: «замени окклюзия на стеноз». */
const PHRASES = patterns({
  settle: 'вставь в описание|вставить в описание|в описание|в обычный текст',
  close: '(?:закрой|закрыть|убери|убрать) помощника?',
  confirm: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  spleen: '(?:измени|замени|исправь)(?:те)? \\S+ размер селезенки .+',
  edit: `(?:стоп )?(?:${asks('измен|замен|поменя|пропуст')} .+|${asks('исправ|поправ')} .+ (?:на|а) .+|${asks('отмен|убер|сотр')} \\d.* ${asks('постав|напиш')} .+|посчитай (?!.*индекс селез).+)`,
  short: 'сжать|сожми|сжато|короче',
  undo: 'стоп (?:это )?не(?: то| туда)?',
});

export type Meaning = (typeof TOGETHER)[number][0] | (typeof ALONE)[number];
export type VoiceCommand = Exclude<Meaning, 'insert' | 'turn' | 'put'> | (typeof PHRASES)[number][0];

/** `means` is what a word asks for, or what an order asks for. */
export interface Stretch<Means = string> {
  means: Means;
  start: number;
  end: number;
}

export const wordsIn = (text: string): Stretch[] =>
  Array.from(low(text).matchAll(/[а-яa-z\d]+/g), ({ 0: word, index: start }) => {
    const means = ROLES.find(([, pattern]) => pattern.test(word))?.[0] ?? '';
    return { means, start, end: start + word.length };
  });

/** What some words ask for one after another. */
function meaningsOf(words: readonly Stretch[]): Stretch<Meaning>[] {
  const placeOf = (asked: RegExp) => words.findIndex(({ means }) => asked.test(means));
  const found =
    TOGETHER.find(([, ...asked]) => asked.every((one) => placeOf(one) >= 0)) ??
    ALONE.map((one) => [one, new RegExp(one)] as const).find(([, asked]) => placeOf(asked) >= 0);
  if (!found) return [];
  const [means, ...asked] = found;
  let [from, to] = [Math.min(...asked.map(placeOf)), Math.max(...asked.map(placeOf)) + 1];
  // «Ну всё, стоп», but «жидкости нет · следующий раздел»
  const leads = means === 'line' ? /talk|write|insert|fresh|next/ : /talk|write|rest|turn|stop|bring/;
  while (leads.test(words[from - 1]?.means ?? '')) from--;
  const follows = means === 'next' ? /talk|turn|part|last/ : /talk|write|last|size|insert|section|stop|wait|back/;
  while (follows.test(words[to]?.means ?? '')) to++;
  return [{ means, start: words[from]!.start, end: words[to - 1]!.end }, ...meaningsOf(words.slice(to))];
}

/** All that a breath asks for. */
export function ordersIn(words: readonly Stretch[]): Stretch<Meaning>[] {
  // «Длина, вставь размер»
  const isOther = ({ means }: Stretch, i: number) =>
    !means || (means === 'measure' && /insert/.test(words[i + 1]?.means ?? ''));
  const others = [-1, ...words.flatMap((word, i) => (isOther(word, i) ? i : [])), words.length];
  return others.slice(1).flatMap((to, n) => {
    const stretch = words.slice(others[n]! + 1, to);
    const roles = stretch.map(({ means }) => means).join(';');
    const isWhole = !n && to === words.length;
    const begins = !n && /(?:^|;)(?:stop|undo|prev, back)$|back;link/.test(roles);
    const ends = to === words.length && /(?:^|;)(?:next$|(?:undo|stop)(?:;|$))/.test(roles);
    const isOrder = isWhole || begins || ends || /!|not;undo/.test(roles);
    return meaningsOf(isOrder ? stretch : stretch.filter(({ means }) => means.endsWith('onward')));
  });
}

/** The text without the words of some kind around it. */
export function inside(text: string, around: RegExp): string {
  const words = wordsIn(text);
  const last = words.findLastIndex(({ means }) => !around.test(means));
  const first = words.find(({ means }) => !around.test(means));
  return first ? text.slice(first === words[0] ? 0 : first.start, words[last + 1] && words[last]!.end) : '';
}
/** Without «пиши» and the like, wherever they stand. */
export const withoutAsking = (text: string): string =>
  wordsIn(text).reduceRight(
    (left, { means, start, end }) => (means === 'write!' ? left.slice(0, start) + left.slice(end).trimStart() : left),
    text,
  );
export const withoutTalk = (text: string): string => inside(text, /talk|write/);

/** Whether a phrase asks for something, and says nothing else. */
export function isOrder(normal: string): boolean {
  const words = wordsIn(normal);
  return phraseOrder(normal) !== undefined || (words.every(({ means }) => means) && ordersIn(words).length > 0);
}

/** What a whole breath asks for in just these words. */
export const phraseOrder = (normal: string): VoiceCommand | undefined =>
  PHRASES.find(([, one]) => one.test(withoutTalk(normal)))?.[0];
