// no-i18n-file: Russian words
/** The words that reports are written with, so that none of them is taken for a name. */
import { low } from '../../base/wordEdges.ts';
import { dWords } from '../language/forms.ts';
import templates from '../templates/templates.json';
import { stem } from './pieces/words.ts';
import examples from './routing-examples.json';
import terms from './terms.json';

const MORE =
  'на по от до из за со во ко об не ни но или как что это так вот уже был была было были есть нет да при без для под над лет год года мрт кт мр боли боль жалобы жалоб после перед индекс симптом синдром болезнь линия тест угол шкала метод проба треугольник операция ниже выше рядом исследование исследовании дата диагноз направлен направлена осмотр около';

let words: Set<string> | undefined;

export function isOrdinary(word: string): boolean {
  words ??= new Set(
    dWords(`${MORE} ${JSON.stringify([templates, examples, terms])}`).flatMap((one) => [one, stem(one)]),
  );
  return words.has(low(word)) || words.has(stem(low(word)));
}
