// no-i18n-file: spoken Russian
/** Remarks that name nothing by themselves: the grade of the finding before them, and what it may be. */
import { namesFinding } from './denials/findings.ts';
import { placesIn } from './denials/places.ts';

const WORDS = [
  'по|до|шкал[а-я]*|степен[а-я]*|стади[а-я]*|тип[а-я]*|балл[а-я]*|класс[а-я]*|категори[а-я]*|градаци[а-я]*|grade',
  '\\d+[а-яa-z]?|[ivx]+|(?:перв|втор|трет|четверт)[а-я]+',
  'fazekas|фа[зс]екас[а-я]*|fisher|фишер[а-я]*|hunt|hess|хант[а-я]*|хесс?[а-я]*|knosp|кносп[а-я]*|koos|коос|galassi|галасси',
  'aspects|аспектс|mta|мта|gca|гца|spetzler|martin|спетцлер[а-я]*|мартин[а-я]*|nascet|насцет|modic|модик',
  'stoller|столл?ер[а-я]*|pfirrmann|пфирр?ман[а-я]*|outerbridge|аутербридж[а-я]*|kellgren|lawrence|келл?грен[а-я]*|лоуренс[а-я]*',
];
const GRADE = new RegExp(
  `^(?=.*(?:\\d|перв|втор|трет|четверт|(?<![a-z])[ivx]))(?:(?:${WORDS.join('|')})(?:[ -]+|\\.?$))+$`,
);

/** «Самый крупный 7 мм в правой лобной» */
const LARGEST =
  /^(?:из них )?(?:сам[а-я]+ (?:крупн|больш|мал)|(?:крупнейш|наибольш|максимальн|минимальн)(?=.*\d))[а-я]* /;

/** A scale that is not in the list: «Шамблин 2», «Кадиш B». */
const OTHER_SCALE =
  /^(?:по )?[а-яa-z]{4,}(?:[ -][а-яa-z]{4,})?,? (?:(?:тип|степень|стадия|grade) )?(?:[0-6][а-яa-z]?|[ivx]+|[abcавс])\.?$/;

export const isUnknownGrade = (text: string): boolean =>
  OTHER_SCALE.test(text) && !namesFinding(text) && placesIn(text).length === 0;

/** «Fisher 3», «вторая степень по Фазекасу», «тип 2». `text` is in lower case. */
export const isGrade = (text: string): boolean => GRADE.test(text);

const OPINION =
  /^(?:мр-)?картина |(?:^| )(?:вероятн|возможно|по-?видимому|предположительно|не исключ|нельзя исключ|больше данных|данные за|скорее всего|может соответств|характерн|соответству[ею]т)/;

/** «Герпетический вероятно», «больше данных за воспаление»; but no «вероятно аденома». */
export const isOpinion = (text: string): boolean => (OPINION.test(text) || LARGEST.test(text)) && !namesFinding(text);
