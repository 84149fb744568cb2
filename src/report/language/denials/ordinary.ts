// no-i18n-file: words of Russian reports
import { low } from '../../../base/wordEdges.ts';
import { sentencesOf } from '../forms.ts';
import { claimsIn } from './claims.ts';
import { withWholeTerms } from './findings.ts';
import { withoutPlaces } from './places.ts';

/** Words that tell where, how large or how seen something is, and no more. */
const NEUTRAL = new RegExp(
  `^(?:${[
    'размер|толщин|ширин|длин|высот|диаметр|объем|сагиттальн|поперечн|вертикальн|фронтальн|переднезадн',
    'краниокаудальн|индекс|угол|расположен|прослежива|визуализир|определя|выявля|дифференцир|составля|соответств',
    'возраст|норм|област|уровн|зон|отдел|част|дол(?:и|я|ей)|сторон|прав|лев|справа|слева|обе|оси|короткой|единичн',
    'главн|желт(?:ое|ого)$|биопси|типичн|мелк|доминантн|эхо$|пуст$|дуоденум|сохранн|ретроверз|антеверз|экзофитн',
    'эндофитн|рост$|узлов(?:ая|ой)$|форма$|рядом|еще$|тако|аналогичн|подобн|вероятн|доброкачествен|прежн|перифери',
    'множественн|исследовал|сканировал|паренхим|кубик|внутри|компонент|проток|брыжейк|регионарн|штук|стенк',
    'шейк(?:а|и)$|один|одна|два|две|три$|четыре|фолликул|(?:пре)?овуляторн|положени|антефлекс|ретрофлекс|выполн',
    'протяжени|всем|обычн|отверсти|затылочн|больш|край|края|мрт|томограф|исследовани|контраст|сустав|мозг|желез',
    'перегородк|перешее|фракци|выброс|пространств|поясничн|шейн|грудн|пять|шесть|перв|втор|трет|четверт|пят|шест',
    'отсрочен|основани|сокращен|добавочн|дольк|пузыр|наполнен|слаб|остаточн|моч[аи]$|тело$|анальн|канал|сфинктер',
    'ретромаммарн|субпекторальн|складк|дольчат|гепатодуоденальн|линейн|процент|единиц|таз(?:а|у)$|малог|оболоч',
    'ворот|впадени|прилеж|прилега|контур|просвет|подскладочн|слизист|двухпросветн|однопросветн|кдо$|ксо$|конечно',
    'диастолическ|систолическ|ударн|масс[аы]$|сердечн|минут|литр|непарн|ложн|хорд|ретроаортальн|инволюци|жиров',
    'культ|анастомоз|состоятел|плотност|пса$|верхн|нижн|передн|задн|средн|внутренн|наружн|полюс|сегмент|сейчас$',
    'ранее$',
  ].join('|')})`,
);
const WORD = /[а-яa-z]{3,}/g;

/** «МРТ коленного сустава», «анальный канал длиной 38 мм», «дифференцировка сохранена». */
const AS_USUAL =
  /^остаточной мочи (?:нет|не )|^(?:мрт?|кт|исследование)(?=[\s-])|(?:длин|ширин|толщин|высот|диаметр|размер|промежут)[а-я]* .*\d|(?<!не )(?:сохранен|обычн|правильн)|признаков .*(?:нет|не [а-я]+)$|^контрастирован[а-я]* до |вход[а-я]+ в канал[а-я]* .*c6|сухожили[а-я ]* в (?:(?:своей|межбугорковой|биципитальной) )?борозде[.]?$|^с(?:прав|лев)а нет[.]?$|^новых (?:нет|не [а-я]+)[.]?$/;

const DENIED = /(?:^| )(?:нет|не (?:выявлен|обнаружен|получен|вводил)[а-я]*)[\s.!;]*$/;

/** «Воздействия на корешки нет», but not «левой почки нет». */
function saysAbsent(sentence: string): boolean {
  const text = low(sentence);
  const things = withoutPlaces(text.replace(DENIED, '')).match(WORD) ?? [];
  return DENIED.test(text) && things.some((word) => !NEUTRAL.test(word));
}

/** Nothing but a structure with its size or place, as in «эндометрий 6 мм». */
const isNeutral = (sentence: string): boolean =>
  AS_USUAL.test(low(sentence)) ||
  saysAbsent(sentence) ||
  (withoutPlaces(withWholeTerms(low(sentence))).match(WORD) ?? []).every((word) => NEUTRAL.test(word));

/** Whether a text says only that things are normal or absent, or how large they are. A word that is not known may name a finding. */
export const saysNormal = (text: string): boolean =>
  sentencesOf(text).every((sentence) => {
    const claims = claimsIn(sentence);
    return claims.every(({ found }) => found.size === 0) && (claims.length > 0 || isNeutral(sentence));
  });

/** «Ретрокохлеарной патологии не выявлено» leaves room for another, and answers what was asked. */
const OF_A_KIND =
  /(?:^| )(?!видим|явн|как|значим|структурн|друг|ин(?:ой|ых) |груб|существ|патологич|мр|кт|очевидн|травматич|(?:пост|костно-?)травм|остр|внутричереп|интракраниал|органич)[а-я]{5,}(?:ой|ых) (?:патологии|изменений) (?:[а-я]+ )?(?:нет|не )/;

/** «Всё в пределах нормы», «в остальном без особенностей». A study that is named is one whole, whatever its name says. */
export function saysAllNormal(text: string, isStudy = false): boolean {
  const claims = claimsIn(text);
  const isWhole = (named: readonly string[]) => isStudy || named.length === 0;
  return (
    !OF_A_KIND.test(low(text)) &&
    claims.some(({ general }) => general) &&
    claims.every(
      ({ general, found, denied, side, levels, places }) =>
        (general || denied.has('disease')) && !found.size && !side && isWhole([...places, ...levels]),
    )
  );
}
