// no-i18n-file: spoken Russian
/** What words ask of the program, whatever else is said with them. */
import { low } from '../../base/wordEdges.ts';

/** «Сотри», «отменяй», «вернёмся»: no report speaks to anybody. */
const asks = (verbs: string): string => `(?:${verbs})(?:и|й|ь|ем|им)(?:те|ся|сь)?`;

/**
 * What a word asks for. Thousands of real reports have none of those with an exclamation mark. The others are orders only beside
 * these, and where nothing else is said.
 */
const ROLES = Object.entries({
  'takeBack!': `${asks('отменя?|сотр|стира|удал|убира?|убер|выреж|вычерк(?:н|ива)|зачеркн|сним|забуд')}|стереть|отставить`,
  'empty!': `${asks('очист')}|очистить`,
  'insert!': `${asks('встав|подстав|добав|допиш|впиш|внес')}|вставить|вставка|автотекст`,
  'line!': 'стро(?:к|чк)[а-я]+|абзац[а-я]*|параграф|энтер',
  'bring!': 'верни(?:те)?|вернуть',
  'turn!': `${asks('верн|возвраща|перейд|переход|перескоч|перенес|переключ|отмота|ид|пойд|двига|начина')}|перейти|вернуться|поехали|пошли`,
  'section!': 'раздел[уе]?|секци[яюи]|пункту?|граф[ауе]',
  'template!': 'шаблон[уае]?',
  'wait!': 'пауз[ау]',
  'talk!': `продолжаю|${asks('продолжа?')}`,
  'stop!': `${asks('законч|заканчива|заверша|(?:при)?останов|выключ')}|закончил[аи]?|закончить|хватит|диктовк[ауи]|запис[ьи]|микрофон`,
  'leave!': asks('остав'),
  'talk, turn!': asks('дава'),
  'write!': `${asks('пиш|напиш|запиш|записыва|скаж|постав|сдела')}|писать|пишу|диктую`,
  takeBack: 'отмен(?:а|у|ить?|ил[аи]?)?|удалить|убрать',
  fresh: 'нов(?:ый|ая|ой|ую|ого)|красн(?:ая|ой)|с',
  turn: 'вернусь|возвращаюсь|перехожу|начну',
  here: 'сюда|туда|здесь|тут|же',
  wait: 'продолжить|подумаю|перерыв|минут(?:к?у|очку)|секунд(?:у|очку)',
  stop: 'стоп',
  section: 'сегмент|раздела',
  part: 'отдел|орган|зона|структура|область',
  word: 'слово|число',
  onward: 'дальше|далее|теперь',
  next: 'следующ(?:ий|ее|ая|ему|его|ую)|очередной',
  back: 'назад|обратно',
  previous: '(?:предыдущ|прошл)(?:ий|ый|его|ому|ему)',
  norm: 'норм[ау]',
  size: 'размер(?:ы|а|ом)?|измерени[ея]|замер',
  measure: 'угол|диаметр|расстояние|(?:длин|ширин|толщин|высот)[ау]',
  'rest, all': 'все',
  rest: 'текст|остальн(?:ое|ом|ые|ому|ых)',
  last: 'последн[а-я]+|предыдущ(?:ее|ую)|эт(?:о|у|от|ом)|его|ее|лишнее|фраз[уы]|предложение|вставку|дв(?:а|е|ух)|то',
  without: 'без',
  not: 'нет|не|неверно|неправильно|надо',
  link: 'по|как|в|во|на|из|к|ко|вперед|ниже',
  'talk, end': 'конец',
  'talk, wait': asks('подожд|погод'),
  talk: `и|а|ну|так|вот|что|э+|ой|ай|ах|ага|да|сейчас|будет|потом|сначала|заново|весь|готово|ладно|хорошо|плану|значит|итак|пожалуйста|спасибо|прошу|можно|компьютер|курсор|текущий|${asks('начн')}`,
}).map(([role, words]) => [role, new RegExp(`^(?:${words})$`)] as const);

/** What the words of an order ask for together, in whatever order they are said. The first that fits counts. */
const MEANINGS = [
  ['keep', /leave/],
  ['edit', /takeBack/, /word/],
  ['size', /insert/, /size|measure/],
  ['undo', /takeBack/, /line/],
  ['line', /line/],
  ['insert', /insert/],
  ['drop', /takeBack|without/, /template|norm/],
  ['norm', /turn|bring/, /template|norm/],
  /** The other sections have their ready text already. */
  ['keep', /template/],
  ['keep', /rest/, /norm/],
  ['clear', /takeBack|empty/, /section/],
  ['undo', /takeBack|empty/, /last/],
  ['clear', /takeBack/, /rest/],
  ['clear', /empty/],
  ['undo', /takeBack/],
  ['undo', /not/, /write/],
  ['prev', /previous/],
  ['wait', /bring/],
  ['turn', /back/, /link/],
  ['next', /next|onward/],
  ['next', /fresh/, /section/],
  ['prev', /back/],
  ['turn', /turn|section/],
  ['put', /write/, /link/],
  ['wait', /wait/],
  ['stop', /stop|end/],
  ['norm', /norm/],
  ['size', /size/],
  ['keep', /all/],
] as const;

/** What is said to the assistant, and what nothing does: «замени окклюзия на стеноз». */
const PHRASES = {
  settle: 'вставь в описание|вставить в описание|в описание|в обычный текст',
  close: '(?:закрой|закрыть|убери|убрать) помощника?',
  confirm: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  spleen: '(?:измени|замени|исправь)(?:те)? \\S+ размер селезенки .+',
  edit: `(?:стоп )?(?:${asks('измен|замен|поменя|пропуст')} .+|${asks('исправ|поправ')} .+ (?:на|а) .+|${asks('отмен|убер|сотр')} \\d.* ${asks('постав|напиш')} .+|посчитай (?!.*индекс).+)`,
  short: 'сжать|сожми|сжато|короче',
  undo: 'стоп (?:это )?не(?: то| туда)?',
};

export type Meaning = (typeof MEANINGS)[number][0];
export type VoiceCommand = Exclude<Meaning, 'insert' | 'turn' | 'put'> | keyof typeof PHRASES;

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
  const found = MEANINGS.find(([, ...asked]) => asked.every((one) => placeOf(one) >= 0));
  if (!found) return [];
  const [meaning, ...asked] = found;
  let [from, to] = [Math.min(...asked.map(placeOf)), Math.max(...asked.map(placeOf)) + 1];
  // «Ну всё, стоп», but «жидкости нет · следующий раздел»
  const leads = meaning === 'line' ? /talk|write|here|insert|fresh|next/ : /talk|write|here|rest|turn|stop|bring/;
  while (leads.test(words[from - 1]?.means ?? '')) from--;
  const follows =
    meaning === 'next' ? /talk|turn|section|part|last/ : /talk|write|here|last|size|insert|section|stop|wait|back/;
  while (follows.test(words[to]?.means ?? '')) to++;
  return [{ means: meaning, start: words[from]!.start, end: words[to - 1]!.end }, ...meaningsOf(words.slice(to))];
}

/** All that a breath asks for. */
export function ordersIn(words: readonly Stretch[]): Stretch<Meaning>[] {
  // «Длина, вставь размер»
  const isOther = ({ means }: Stretch, i: number) =>
    !means || (means === 'measure' && /insert/.test(words[i + 1]?.means ?? ''));
  const others = [-1, ...words.flatMap((word, i) => (isOther(word, i) ? i : [])), words.length];
  return others.slice(1).flatMap((to, n) => {
    const stretch = words.slice(others[n]! + 1, to);
    const roles = stretch.map(({ means }) => means).join();
    const isWhole = !n && to === words.length;
    const begins = !n && /\b(?:stop|takeBack|back)$|back,link|turn,(?:fresh|link)/.test(roles);
    const ends = to === words.length && /\bnext$|\b(?:takeBack|stop)\b/.test(roles);
    const isOrder = isWhole || begins || ends || /!|not,takeBack/.test(roles);
    return meaningsOf(isOrder ? stretch : stretch.filter(({ means }) => means === 'onward'));
  });
}

/** The text without the words of some kind around it. */
export function inside(text: string, around: RegExp): string {
  const words = wordsIn(text);
  const last = words.findLastIndex(({ means }) => !around.test(means));
  const first = words.find(({ means }) => !around.test(means));
  return first ? text.slice(first === words[0] ? 0 : first.start, words[last + 1] && words[last]!.end) : '';
}
export const withoutTalk = (text: string): string => inside(text, /talk|write/);

/** Whether a phrase asks for something, and says nothing else. */
export function isOrder(normal: string): boolean {
  const words = wordsIn(normal);
  return phraseOrder(normal) !== undefined || (words.every(({ means }) => means) && ordersIn(words).length > 0);
}

/** What a whole breath asks for in just these words. */
export function phraseOrder(normal: string): VoiceCommand | undefined {
  const said = withoutTalk(normal);
  const found = Object.entries(PHRASES).find(([, one]) => new RegExp(`^(?:${one})$`).test(said));
  return found?.[0] as VoiceCommand | undefined;
}
