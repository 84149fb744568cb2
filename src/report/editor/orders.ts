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
  'takeBack!': `${asks('отменя?|сотр|стира|удал|убира?|убер|вычерк(?:н|ива)|зачеркн|сним|забуд')}|стереть|отставить`,
  'empty!': `${asks('очист')}|очистить`,
  'insert!': `${asks('встав|подстав|добав|допиш|впиш|внес')}|вставить|вставка|автотекст`,
  'line!': 'стро(?:к|чк)[а-я]+|абзац[а-я]*|параграф|энтер',
  'bring!': 'верни(?:те)?',
  'turn!': `${asks('верн|возвраща|перейд|переход|перескоч|перенес|переключ|отмота|ид|пойд|двига|начина')}|перейти|вернуться|поехали|пошли`,
  'section!': 'раздел[уе]?|секци[яюи]|пункту?|граф[ауе]',
  'template!': 'шаблон[уае]?',
  'wait!': `пауз[ау]|продолжаю|${asks('продолжа?')}`,
  'stop!': `${asks('законч|заканчива|заверша|(?:при)?останов|выключ')}|закончил[аи]?|закончить|хватит|диктовк[ауи]|запис[ьи]|микрофон`,
  'leave!': asks('остав'),
  'talk, go!': asks('дава'),
  'write!': `${asks('пиш|напиш|запиш|записыва|скаж|постав|сдела')}|писать|пишу|диктую`,
  takeBack: 'отмен(?:а|у|ить?|ил[аи]?)?|удалить|убрать',
  fresh: 'нов(?:ый|ая|ой|ую|ого)|красн(?:ая|ой)|с',
  turn: 'вернусь|возвращаюсь|перехожу',
  here: 'сюда|туда|здесь|тут',
  wait: 'продолжить|подумаю|перерыв|минут(?:к?у|очку)|секунд(?:у|очку)',
  stop: 'стоп',
  section: 'сегмент|раздела',
  part: 'отдел|орган|зона|структура|область',
  word: 'слово|число',
  onward: 'дальше|далее|теперь',
  next: 'следующ(?:ий|ее|ая|ему|его|ую)|очередной',
  back: 'назад|обратно',
  'back, previous': 'предыдущ(?:ий|его|ему)',
  norm: 'норм[ау]',
  size: 'размер[ыа]?|измерени[ея]|замер',
  measure: 'угол|диаметр|расстояние|(?:длин|ширин|толщин|высот)[ау]',
  rest: 'все|текст|остальн(?:ое|ом|ые|ому|ых)',
  last: 'последн[а-я]+|предыдущ(?:ее|ую)|эт(?:о|у|от|ом)|его|ее|лишнее|фраз[уы]|предложение|вставку|дв(?:а|е|ух)|то',
  without: 'без',
  not: 'нет|не|неверно|неправильно|надо',
  link: 'по|как|в|во|на|из|к|ко|вперед|ниже',
  'talk, end': 'конец',
  'talk, wait': asks('подожд|погод'),
  talk: `и|а|ну|так|вот|что|э+|ой|ай|ах|ага|да|сейчас|будет|потом|сначала|заново|весь|готово|ладно|значит|итак|пожалуйста|спасибо|прошу|можно|компьютер|курсор|начну|текущий|${asks('начн')}`,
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
  ['clear', /empty/, /section/],
  ['clear', /takeBack/, /section/],
  ['undo', /takeBack|empty/, /last/],
  ['clear', /takeBack/, /rest/],
  ['clear', /empty/],
  ['undo', /takeBack/],
  ['undo', /not/, /write/],
  ['redo', /bring/, /back/],
  ['redo', /bring/],
  ['prev', /previous/],
  ['turn', /back/, /link/],
  ['next', /next|onward/],
  ['next', /fresh/, /section/],
  ['prev', /back/],
  ['turn', /turn|section/],
  ['wait', /wait/],
  ['stop', /stop/],
  ['norm', /norm/],
  ['size', /size/],
  ['turn', /go/],
  ['stop', /end/],
] as const;

/** What is said to the assistant, and what nothing does: «замени окклюзия на стеноз». */
const PHRASES = {
  settle: 'вставь в описание|вставить в описание|в описание|в обычный текст',
  close: '(?:закрой|закрыть|убери|убрать) помощника?',
  confirm: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  spleen: '(?:измени|замени|исправь)(?:те)? \\S+ размер селезенки .+',
  edit: `(?:стоп )?(?:${asks('измен|замен|поменя')} .+|${asks('исправ|поправ')} .+ (?:на|а) .+|${asks('отмен|убер|сотр')} \\d.* ${asks('постав|напиш')} .+|пропусти .+)`,
  short: 'сжать|сожми|сжато|короче',
  undo: 'стоп (?:это )?не(?: то| туда)?',
};

export type Meaning = (typeof MEANINGS)[number][0];
export type VoiceCommand = Exclude<Meaning, 'insert' | 'turn'> | keyof typeof PHRASES;

/** `means` is what a word asks for, what an order asks for, or what stands in the report in place of its words. */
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
  const leads = meaning === 'line' ? /talk|write|here|insert|fresh/ : /talk|write|here|rest|turn|stop/;
  while (leads.test(words[from - 1]?.means ?? '')) from--;
  while (/talk|write|here|last|size|insert|section|part|stop|wait/.test(words[to]?.means ?? '')) to++;
  return [{ means: meaning, start: words[from]!.start, end: words[to - 1]!.end }, ...meaningsOf(words.slice(to))];
}

/** All that a breath asks for. */
export function ordersIn(words: readonly Stretch[]): Stretch<Meaning>[] {
  const others = [-1, ...words.flatMap(({ means }, i) => (means ? [] : i)), words.length];
  return others.slice(1).flatMap((to, n) => {
    const stretch = words.slice(others[n]! + 1, to);
    const last = stretch.at(-1)?.means ?? '';
    const begins =
      !n &&
      (to === words.length ||
        /^(?:stop|takeBack|back)$/.test(last) ||
        /back,link/.test(`${stretch.map(({ means }) => means)}`));
    const ends =
      to === words.length && (last === 'next' || stretch.some(({ means }) => /^(?:takeBack|stop)$/.test(means)));
    const isOrder = begins || ends || stretch.some(({ means }) => means.endsWith('!'));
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

export function commandOf(normal: string): VoiceCommand | undefined {
  const said = withoutTalk(normal);
  const phrase = Object.entries(PHRASES).find(([, one]) => new RegExp(`^(?:${one})$`).test(said));
  if (phrase) return phrase[0] as VoiceCommand;
  const words = wordsIn(normal);
  const [order, another] = words.every(({ means }) => means) ? meaningsOf(words) : [];
  return order && !another && order.means !== 'insert' && order.means !== 'turn' ? order.means : undefined;
}
