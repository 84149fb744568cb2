// no-i18n-file: spoken Russian
/**
 * Where a phrase ends. The doctor pauses between phrases and also to draw breath inside one: what follows such a breath
 * says nothing by itself («23 мм», «слева», «не выявлено»), or what came before only names the place.
 */
import { low } from '../../base/wordEdges.ts';
import { claimsIn, sideOf } from './denials/claims.ts';
import { namesFinding } from './denials/findings.ts';
import { placesIn } from './denials/places.ts';
import { FACT_LEVEL, factText } from './factText.ts';
import { allMatches, trimmedPieces } from './forms.ts';
import { ATTRIBUTE, withStatementsParted } from './statements.ts';
import { withSameFinding } from './unsaidWords.ts';
import { ADVERB, isVerb, PREDICATE } from './wordForms.ts';

const PREPOSITION =
  'во?|на|по|под|над|у|около|вокруг|между|вдоль|позади|кпереди от|кзади от|за|при|из|от|до|для|об?|со?|без|через|после';
/** Nothing can end with these: a comma, a word that governs the next one, a negation. But «тип а» is a letter. */
const OPEN_END = new RegExp(
  `(?:,|(?:^|(?<!(?:тип|класс|вариант|стен?форд)[а-я]*)\\s)(?:${PREPOSITION}|не|ни|и|или|а|но|размер(?:ом|ами)|(?<![мс]м )(?:диаметром|толщиной|шириной|длиной|высотой|объемом)|(?<!всем )протяжении|(?<!(?:этом|данном|том же|их) )уровне))$`,
);

const MEASURE_WORD =
  /^(?:(?:размер|диаметр|толщин|ширин|длин|высот|глубин|объем|плотност|протяж|миллиметр|градус|процент|единиц)[а-я]*|около|примерно|ранее|прежде|был[аои]?|до|от|на|и|по|мм|см|см³|мл|hu|слева|справа|вправо|влево|кпереди|кзади|кверху|книзу|кнаружи|короткой|длинной|оси|×|%|\d.*)$/;
const SIDE_ONLY =
  /^(?:(?:больше|преимущественно|только|и) )?(?:слева|справа|с (?:обеих|двух) сторон|билатерально|вправо|влево|кпереди|кзади|кверху|книзу)(?: и (?:слева|справа))?$/;
/** «Коксартроз справа 2 степени», «слева первой» */
const GRADE_ASIDE = /^с(?:прав|лев)а (?:перв|втор|трет|четв[её]рт|[1-4])[а-я]*(?: (?:степени|стадии|ст))?$/;
/** «Выпот справа 20 мм», «слева меньше» */
const OF_OTHER_SIDE =
  /^(?:с(?:прав|лев)а|(?:прав|лев)(?:ой|ого|ом|ых)) (?:(?:до |около )?[\d.,]+(?: (?:мм|см|мл|%|процент[а-я]*))?|(?:чуть |немного |значительно )?(?:меньше|больше)|аналогичн[а-я]+|так(?:ой|ая|ое|ие) же)$/;
const ATTACHED =
  /^(?:без|с|со(?!стояние)|в виде|по типу|за счет|и|или|а также|котор[а-я]+)(?= )(?! (?:(?:обеих|двух|обоих) сторон|образн|грыж|протрузи|перелом))/;
const REPORTING =
  /^(?:рекоменд|показан|требу|сохраня|прослежива|остает|появил|определя|выявля|выявлен|визуализир|отмеча|отмечен|обнаруж|наблюда|регистрир|виден|видна|видно|видны|име)/;
/** «Волокна прослеживаются» waits for nothing. */
const FINDS = /^(?:определя|выявля|выявлен|визуализир|отмеча|отмечен|обнаруж|наблюда|регистрир|виден|видн|име)/;
const NOMINATIVE_ADJECTIVE = /[а-я]{3}(?:[ыи]й|ая|яя|ое|[ыи]е)$/;
const OBLIQUE = /(?:ом|ем|ах|ях|ам|ям|ов|ев|ей|ой|ых|их|ым|им|ого|его|ому|ему)$/;
/** «медиального мениска», «левой почки» */
const STARTS_OBLIQUE =
  /^(?!(?:спинной|головной|костный) мозг(?![а-я]))[а-я]{3,}(?:(?:ого|его|ых|их|ому|ему|ыми|ими)(?= |$)|(?:ой|ей) (?:[а-я]+[оеё]й )?[а-я]+[ыиеюй](?= |$))/;
const STUDY_NAME = /^(?:мрт|кт|мскт|мр|магнитно|компьютерн|исследовани)(?![а-я])/;
const STARTS_WITH_PLACE = new RegExp(`^(?:${PREPOSITION}) `);
const ALONE_PREPOSITION = new RegExp(`^(?:${PREPOSITION})$`);

const plain = (phrase: string) =>
  low(phrase)
    .replace(/[.!?…;]+$/, '')
    .trim();
const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);

function isMeasure(phrase: string): boolean {
  const facts = factText(phrase);
  const words = allMatches(facts.replace(FACT_LEVEL, 'уровень'), /[а-яa-z]+|\d+(?:\.\d+)?|[×%]/g);
  return /\d|^мм|^см/.test(facts) && words.length > 0 && words.every((word) => MEASURE_WORD.test(word));
}

/** «не выявлено», «расширена до 14 мм», «накапливает контраст»: its subject was said before. */
function lacksSubject(phrase: string): boolean {
  const words = wordsOf(phrase);
  const first = words.findIndex((word) => !ADVERB.test(word));
  const verb = words[first];
  const others = words.slice(first + 1);
  if (!verb || (others.length > 0 && REPORTING.test(verb))) return false;
  if (isVerb(verb)) return true;
  if (!PREDICATE.test(verb) || ATTRIBUTE.test(`${others.join(' ')} `)) return false;
  return (
    placesIn(phrase).length === 0 && !namesFinding(phrase) && !others.some((word) => NOMINATIVE_ADJECTIVE.test(word))
  );
}

/** «в левой доле определяется» */
const awaitsSubject = (phrase: string) =>
  FINDS.test(wordsOf(phrase).at(-1)!) && !/(?:^| )не /.test(phrase) && !namesFinding(phrase);

const hasPredicate = (phrase: string) => wordsOf(phrase).some((word) => PREDICATE.test(word) || word === 'без');

const POSITION = /^(?:прав|лев|верхн|нижн|передн|задн|медиальн|латеральн|внутренн|наружн|остальн)/;

const NOUN = /^(?:ганглий|полушарий|предплечий|[а-я]+метрий|[а-я]*эпителий|перикардий)$/;

/** «субсерозная», «гипоинтенсивный на Т2», but not «левая в норме» */
function isOnlyAdjective(phrase: string): boolean {
  const words = wordsOf(phrase);
  const other = words.findIndex((word) => !NOMINATIVE_ADJECTIVE.test(word) && !ADVERB.test(word));
  const described = other < 0 ? words : words.slice(0, other);
  if (
    described.length === 0 ||
    described.some((word) => POSITION.test(word) || NOUN.test(word) || namesFinding(word) || placesIn(word).length > 0)
  )
    return false;
  return other < 0 || /^(?:на|ко?|по|от|со?|за)$/.test(words[other]!);
}

const isOblique = (phrase: string) =>
  STARTS_OBLIQUE.test(phrase) && !hasPredicate(phrase) && claimsIn(phrase).length === 0;

/** «На диффузии ярко», «по ИКД снижен»: how the finding before it looks. */
const ON_IMAGES =
  /^(?:на|по) (?:дви|dwi|диффузи[а-я]*|икд|adc|[тt][12]|flair|флаир|swi|stir|стир)(?:-?ви)?(?![а-яa-z])/;

/** «В ней перегородка», «по сравнению с мартом без динамики», «остальное норма» */
const OWN_STATEMENT =
  /^(?:(?:во?|на|от|вокруг|внутри|под|над|около) (?:ней|нее|него|нем|них|ним) |по сравнению |в (?:сравнении|динамике) |(?:в )?остальн(?:ом|ое|ые|ая|ой) |прочее |рекоменд|(?:частичн|полн)[а-я]+ (?:ответ|регресс)|прогрессировани|стабилизаци)/;
/** «Наклон надколенника» is more than a place. */
const PART =
  /^(?:головк|тел|хвост|шейк|дн|стенк|дол|сегмент|пол[юь]с|рог|кор[ен]н|верхушк|отдел|кра[йя]|свод|уг[ло]л?|зон|ножк|купол|синус|ворот|област|бугор|мыщел|отрост|промежут|сустав|пал(?:ец|ьц)|половин|част|ветв|артери|вена$|железа$|пазух|нерв$|мышц|связк)/;

/** «Симптом воздушной бронхограммы», «субплевральный рисунок» tell what was seen there. */
const SIGN = /(?:^| )(?:симптом|синдром|феномен|признак|рисун(?:ок|ка)|картина|паттерн|тип) ?/;

/** «в седьмом сегменте печени», «на уровне L5-S1», «левая почка». */
function namesOnlyPlace(phrase: string): boolean {
  // «После удаления», «без контраста не видна»
  if (/^после | не /.test(phrase)) return false;
  if (OWN_STATEMENT.test(phrase) || SIGN.test(phrase)) return false;
  const rest = factText(phrase)
    .replace(FACT_LEVEL, '')
    .replace(/[\s,и-]+$/, '');
  if (!rest.trim()) return phrase !== '';
  if (STUDY_NAME.test(phrase) || /\d/.test(rest) || claimsIn(phrase).length > 0) return false;
  const words = wordsOf(phrase);
  if (words.some((word) => PREDICATE.test(word) || /^(?:обычн|нормальн|прежн)/.test(word))) return false;
  if (!STARTS_WITH_PLACE.test(phrase))
    return (
      words.length <= 5 &&
      placesIn(phrase).length > 0 &&
      words.every(
        (word) => PART.test(word) || NOMINATIVE_ADJECTIVE.test(word) || OBLIQUE.test(word) || placesIn(word).length > 0,
      ) &&
      (!NOMINATIVE_ADJECTIVE.test(words.at(-1)!) || words.at(-1) === 'легкое') &&
      !words.some((word) => ALONE_PREPOSITION.test(word))
    );
  const last = words.at(-1)!;
  const isSubject = /[бвгдзклмнпрстфхцчшщ]$/.test(last) && !OBLIQUE.test(last) && !/[ыи]х$/.test(words.at(-2) ?? '');
  return !isSubject && !words.some((word) => NOMINATIVE_ADJECTIVE.test(word) && !NOUN.test(word));
}

/** «очаг глиоза 7 мм», and not «левая почка не увеличена» or «в левой доле очаг». */
function beginsWithFinding(phrase: string): boolean {
  if (STARTS_WITH_PLACE.test(phrase)) return false;
  const words = wordsOf(phrase);
  for (let n = 1; n <= words.length; n++) {
    const beginning = words.slice(0, n).join(' ');
    if (namesFinding(beginning)) return true;
    if (placesIn(beginning).length > 0 || factText(beginning).search(FACT_LEVEL) >= 0) return false;
  }
  return true;
}

/** What joins a phrase to the one before it; null when it begins a statement of its own. */
export function jointOf(before: string, phrase: string): ' ' | ', ' | ': ' | null {
  const [said, next] = [plain(before), plain(phrase)];
  if (!said || !next) return null;
  // «Справа», «ячейки заполнены», «слева», «пневматизация сохранена»
  if (SIDE_ONLY.test(next) && /^с(?:прав|лев)а$/.test(next) && sideOf(said)) return null;
  const tellsGrade = (text: string) => /степен|стади/.test(text);
  if (GRADE_ASIDE.test(next) && (tellsGrade(said) || (tellsGrade(next) && namesFinding(said)))) return ', ';
  // The gland's, and not that of the lesion in one of its zones.
  const isOfGland =
    placesIn(said).some((place) => place.startsWith('prostate')) ||
    (claimsIn(said).length > 0 && claimsIn(said).every(({ found }) => !found.size));
  if (/^объем \d/.test(next) && isOfGland) return null;
  if (OF_OTHER_SIDE.test(next) && sideOf(said) && sideOf(said) !== sideOf(next)) return ', ';
  if (isMeasure(next) || SIDE_ONLY.test(next))
    return /^(?:ранее|прежде|было|размеры?|диаметр|толщина|ширина|длина|высота|объем) /.test(next) ? ', ' : ' ';
  if (/[.!?…;:]\s*$/.test(before)) return null;
  if (SIDE_ONLY.test(said)) return ' ';
  if (/^(?:ранее|было) (?:до |около )?\d/.test(next) && isMeasure(said.split(' ').slice(-2).join(' '))) return ', ';
  if (OWN_STATEMENT.test(next) && !OPEN_END.test(said)) return null;
  // «Отёк вокруг», «смещения нет»
  if (/[а-я] вокруг$/.test(said) && namesFinding(said) && claimsIn(next).length > 0 && hasPredicate(next)) return null;
  if (OPEN_END.test(said) || awaitsSubject(said)) return ' ';
  if (isOblique(next)) return ' ';
  // «В нижней доле», «правого лёгкого инфильтрат»
  if (STARTS_WITH_PLACE.test(said) && namesOnlyPlace(said) && STARTS_OBLIQUE.test(next)) return ' ';
  if (isOnlyAdjective(next)) return ', ';
  if (ON_IMAGES.test(next) && !placesIn(next).length && namesFinding(said)) return ', ';
  // «Аденома с компрессией хиазмы, с инвазией синуса»
  const isListed = /(?:^| )со? [а-я]/.test(said) && /^со? /.test(next);
  if (ATTACHED.test(next) || lacksSubject(next))
    return (hasPredicate(said) || isListed || /^без [а-я]+ не /.test(next)) && !/^(?:и|или) /.test(next) ? ', ' : ' ';
  // «Правое лёгкое», «в верхней доле очаг»
  const isPartOfSide =
    /^(?:прав|лев)[а-я]+ /.test(said) && STARTS_WITH_PLACE.test(next) && !placesIn(next).length && namesFinding(next);
  if (!namesOnlyPlace(said) || !(isPartOfSide || beginsWithFinding(next))) return null;
  return STARTS_WITH_PLACE.test(said) || factText(said).search(FACT_LEVEL) === 0 ? ' ' : ': ';
}

/** A word that was only capitalised as the first of its phrase. */
const uncapitalised = (phrase: string) =>
  /^[А-ЯЁ](?:[а-яё]|\s)/.test(phrase) ? phrase[0]!.toLowerCase() + phrase.slice(1) : phrase;

/** The phrase with what was said after a breath. */
export const joined = (before: string, joint: string, phrase: string): string =>
  before.replace(/[.!?…;\s]+$/, '') + joint + uncapitalised(phrase);

/** «киста», «в седьмом сегменте»: a place belongs to the finding before it when the next phrase says nothing of it. */
function placesFinding(before: string, phrase: string, next = ''): boolean {
  const [said, place, after] = [plain(before), plain(phrase), plain(next)];
  if (/[.!?]\s*$/.test(before) || !namesFinding(said) || !namesOnlyPlace(place) || lacksSubject(after)) return false;
  if (ON_IMAGES.test(place)) return false;
  const isPlaced = placesIn(said).length > 0 || factText(said).search(FACT_LEVEL) >= 0;
  if (!STARTS_WITH_PLACE.test(place) && isPlaced) return false;
  return (
    !after ||
    isMeasure(after) ||
    /^(?:общий )?(?:объем|размер|диаметр|протяженность) /.test(after) ||
    isOnlyAdjective(after) ||
    isOblique(after) ||
    ATTACHED.test(after) ||
    jointOf(phrase, next) === null
  );
}

/** «Киста 7 мм», «в левой почке», or «справа», «киста почки»: only both together tell where they belong. */
export function belongTogether(before: string, phrase: string): boolean {
  if (SIDE_ONLY.test(plain(before))) return !SIDE_ONLY.test(plain(phrase));
  const isOpen = placesIn(before).length === 0 || wordsOf(before).length === 1;
  return isOpen && STARTS_WITH_PLACE.test(plain(phrase)) && placesFinding(before, phrase);
}

/**
 * The lines of a dictation, each a whole phrase. `isHeading` tells the lines that name a section: what follows them is
 * said under them.
 */
export function wholePhrases(text: string, isHeading: (line: string) => boolean = () => false): string[] {
  const phrases: string[] = [];
  const lines = trimmedPieces(text, /\n+/).map((line) => (isHeading(line) ? line : withStatementsParted(line)));
  let heading = '';
  lines.forEach((line, i) => {
    if (isHeading(line)) heading = line;
    const before = phrases.at(-1) ?? '';
    const [, start = '', last = before] = /^(.*[.!?;]\s+)(\S.*)$/s.exec(before) ?? [];
    const standsAlone = isHeading(line) || (isHeading(last) && !isMeasure(plain(line)));
    const joint = standsAlone ? null : placesFinding(last, line, lines[i + 1]) ? ' ' : jointOf(last, line);
    if (joint) phrases[phrases.length - 1] = start + joined(last, joint, line);
    else phrases.push(standsAlone ? line : withSameFinding(last, line, heading));
  });
  return phrases.map((phrase) => (isHeading(phrase) ? phrase : withStatementsParted(phrase)));
}
