// no-i18n-file: words of Russian reports
/** What doctors say and what reports write for it. An editor may change the one into the other. */
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import slang from '../ai/slang.json';

const wordsOfLines = (lines: string): RegExp[] =>
  lines
    .trim()
    .split('\n')
    .map((line) => new RegExp(`${WORD_START}(?:${line.trim()})[а-яё]*`, 'i'));

/** Each line holds the beginnings of words that say the same. */
const SAME = wordsOfLines(`
  камн|камен|камушк|камеш|конкремент
  порва|рван|разорв|разрыв
  небольш|немног|чуть
  незначит|слегка|чуть
  г[ао]йм[ао]р|верхнечелюстн
  миом|миоматозн
  виден|видн[аоы]|визуализир
  очажк|очажоч|очаг
  узел|узл
  колен(?!о?стоп)
  с (?:двух|обеих) сторон|об(?:е|а|еих|оих)(?![а-яё])|двусторонн
  плеч(?:о|а|е|у)(?![а-яё])|плечев
  бедр|бедер
  сдавл|сдавлив|компрессир|комприм
  полностью|полн(?!ост)
  виллизиев|велизиев`);

/** A noun that the adjective before it names as well: «надостной» is «надостной мышцы». */
const IMPLIED: [RegExp, RegExp][] = (
  [
    ['поджелудочн|предстательн|щитовидн|околоушн|слюнн', 'желез|желёз'],
    ['крестообразн|коллатеральн|дельтовидн|таранно|малоберцов', 'связ(?:к|ок)'],
    ['надостн|подостн|подлопаточн|икроножн|четырехглав|четырёхглав|двуглав', 'мышц'],
    ['надостн|подостн|подлопаточн|ахиллов', 'сухожил'],
    ['сонн|подключичн|базилярн|почечн|легочн|мозгов', 'артери'],
    ['верхнечелюстн|лобн|клиновидн', 'пазух'],
    ['очагов|патологическ|дегенеративн|диффузн', 'изменени'],
    ['миоматозн', 'узел|узл'],
    ['протрузи|экструзи|грыж', 'диск'],
    ['дол[яеи]|долях|сегмент', 'л[её]гк(?:ого|их|ом)'],
    ['сустав', 'полост'],
  ] as const
).map(([adjectives, noun]) => [...wordsOfLines(`${adjectives}\n${noun}`)] as [RegExp, RegExp]);

const SHORT = Object.entries(slang).map(([short, full]): [RegExp, string] => [wholeWord(short, 'i'), full]);

/** The heard text with the words that the written one uses for the same. It serves for comparing only. */
export function asWritten(heard: string, written: string): string {
  let text = heard;
  for (const [short, full] of SHORT) if (short.test(text) && !short.test(written)) text = text.replace(short, full);
  for (const same of SAME) {
    const put = same.exec(written)?.[0];
    if (put && !low(text).includes(low(put))) text = text.replace(same, low(put));
  }
  for (const [adjective, noun] of IMPLIED) {
    const put = noun.exec(written)?.[0];
    if (put && !noun.test(text)) text = text.replace(adjective, (word) => `${word} ${low(put)}`);
  }
  return text;
}
