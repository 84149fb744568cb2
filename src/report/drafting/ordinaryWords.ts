// no-i18n-file: Russian words
/** The words that reports are written with, so that none of them is taken for a name. */
import { low } from '../../base/wordEdges.ts';
import { allMatches } from '../language/forms.ts';
import templates from '../templates/templates.json';
import { stem } from './pieces/words.ts';
import examples from './routing-examples.json';
import terms from './terms.json';

const MORE =
  'на по от до из за со во ко об не ни но или как что это так вот уже был была было были есть нет да при без для под над лет год года мрт кт мр боли боль жалобы жалоб после перед индекс симптом синдром болезнь линия тест угол шкала метод проба треугольник операция ниже выше рядом исследование исследовании дата диагноз направлен направлена осмотр около менее более чем сразу врач врача врачу диктовка шаблон шаблона картина палец пальца изгиб рубца способ ликвор ликвора день дня цикл цикла вирхова робина модик келлгрена лоуренса келлгрен лоуренс гольфиста лыжника теннисиста вдоль неё банкарта хилла сакса отломков точнее пахионова грануляция паралич эхинококк эхинококковая геморрагический геморрагическая трансформация эндопротез эндопротеза стент стента дренаж дренажа катетер шунт имплант ремиссия давность стаж анамнез ожирение нежировой нежирового нежировая здоров здорова верни фразу';

/** Scales, eponyms and sequences. */
const LATIN =
  'flair stir dwi adc swi gre tse fse vibe haste trufi dixon propeller blade space cube mprage tof mra mrv mrcp perfusion contrast modic pfirrmann stoller fazekas bosniak outerbridge salter harris le fort child pugh chiari baker goutallier patte schatzker garden pauwels ficat arlet crohn rads pi bi ti lung li birads pirads lirads orads figo slap alpsa glad gd eob wi vi type grade score disc kellgren lawrence iii viii vii mri ct pet suv hu';

let words: Set<string> | undefined;

/** In lower case with е for ё, also as stems. */
export function ordinaryWords(): ReadonlySet<string> {
  words ??= new Set(
    allMatches(low(`${MORE} ${LATIN} ${JSON.stringify([templates, examples, terms])}`), /[а-я]+|[a-z]+/g).flatMap(
      (one) => [one, stem(one)],
    ),
  );
  return words;
}

export const isOrdinary = (word: string): boolean => {
  const one = low(word);
  return ordinaryWords().has(one) || ordinaryWords().has(stem(one));
};
