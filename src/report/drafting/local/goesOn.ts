// no-i18n-file: spoken Russian
/** Whether a phrase goes on about what was spoken of last: «там же», «диастаз 20 мм», «проток не расширен». */
import { statesFinding } from '../../language/denials/contradiction.ts';
import { namesFinding } from '../../language/denials/findings.ts';
import { isOrgan, placesIn } from '../../language/denials/places.ts';
import { factLevels } from '../../language/factText.ts';
import { isGrade, isOpinion, isUnknownGrade } from '../../language/qualifying.ts';
import { isSegmentTitle, segmentLevel } from '../../language/segments.ts';
import { DISC_FINDING, OTHER_DISCS } from './spineSections.ts';

/** A phrase, and the section that was spoken of before it. */
export interface NextPhrase {
  text: string;
  /** Its text with numbers and levels written alike. */
  facts: string;
  title: string;
  /** The section's ready text. */
  ready: string;
  /** The template tells of fat in a section of its own. */
  hasFat: boolean;
  namesStructure(text: string): boolean;
  /** A section's title or another name of it is in the phrase. */
  namesSection(): boolean;
}

/** «Перегородки в ней тонкие», «там же свободное тело», «вокруг него отёк»: where the last finding is. */
export const AT_IT =
  /(?:^| )(?:там|здесь|тут) же(?![а-я])|(?:^| )(?:в|на|из|от|к|за|под|над|вокруг|внутри|около|возле|со?|между|вдоль) (?:ней|нее|него|нем|нему|ним|них|ними)(?![а-я])/;
/** «Клетчатка вокруг уплотнена», «окружающая клетчатка тяжистая» */
const AROUND_IT =
  /(?:^| )вокруг(?= не |$| [а-я]+(?:[её]н|ен[аоы]|на|но|ны|ая|ые)(?: |$))|^(?:окружающ|прилежащ|прилегающ|перифокальн)[а-я]+ (?:[а-я]+ )?клетчатк/;
const BARE_FAT = /(?<!(?:ая|[оеы]й|ую) )(?<![а-я])клетчатк|(?:окружающ|прилежащ|прилегающ)[а-я]+ клетчатк/;
/** «В дистальном отделе конкремент»: of what was named before. */
const IN_PART =
  /^(?:в|на|по|из) (?:(?:его|ее|их) )?(?:дистальн|проксимальн|средн|верхн|нижн|терминальн|начальн|интрапанкреатическ|(?:ретро|супра)дуоденальн)[а-я]+ (?:отдел|трет|част|порци|полюс)[а-я]* |^в синусе |^в ложе | в (?:дистальн|проксимальн|верхн|нижн|терминальн|начальн)[а-я]+ (?:отдел|трет|част|порци)[а-я]*$|^(?:в|по|на) (?:области|зоне|проекции) (?:анастомоза|культи|рубца|шва|ложа|резекции|операции) /;
/** Parts of a segment that are said after its disc. */
const OF_DISC = /секвестр|миграци|отверсти|фрагмент диска|карман|рецессус|корешков[а-я]+ канал|фораминальн/;
/** «Каналы не расширены» after a ligament's reconstruction. */
const TUNNEL = /^(?:(?:костн|бедренн|большеберцов)[а-я]+ )?(?:канал|туннел)[а-я]*(?= |$)/;
/** «Диастаз 20 мм», «зазор до 3 мм»: of what was named before. */
const GAP =
  /^(?:[а-я]+(?:ый|ое|ая) )?(?:анкер|фиксатор|винт|кейдж|пластина|конструкция|ретропульси|концы|края разрыва|диастаз|ретракци|расхождени|зазор|фрагмент|отломк|отломок)[а-я]*(?= |$)/;
/** «Без накопления контраста», «контуры ровные» */
const DETAIL =
  /^(?:без |(?:друг|ин|нов|свеж|остр)(?:их|ых|ой) (?:изменени|патологи|особенност)|сейчас |теперь |прежн|новых (?:нет|не [а-я]+)$|накапливающ|по столлер|объем (?:прав|лев)|размер|(?:нативн[а-я]+ )?плотност|вымывани|диаметр|контур|границ|симметрия |структур|сигнал|накаплива|содержим|перегород(?:ки|ок)|капсул|стенк|анастомоз|(?:инвази|прорастани)[а-я]* (?:более|менее|до|на) |(?:мышечн|слизист|подслизист|серозн)[а-я]+ сло|(?:широким|узким) основани|с (?:ч[её]тк|неч[её]тк|ровн|неровн)|(?:(?:признаков|умеренн[а-я]+|выраженн[а-я]+|незначительн[а-я]+) )?(?:пери(?:фокальн|туморальн|артикулярн)|масс-?[ -]?эффект|эффект[а-я]* объема|объемн[а-я]+ (?:воздейств|эффект)|накоплени)|количество (?:очагов |их )?(?:прежн|без |не |\d)|(?:признаков )?активн(?:ого|ых|ости) |(?:(?:признаков|данных за) )?(?:рецидив|продолженн))/i;
/** «Рядом такое же 6 мм», «солидный компонент 8 мм» */
const MORE_OF_IT = new RegExp(
  `^(?:с(?:прав|лев)а )?(?:${[
    '(?:(?:высок|низк|повышен|понижен|снижен|гипер|гипо|изо|ярк|темн)[а-я]* )?(?:сигнал[а-я]* )?(?:на|по|в) (?:дви|dwi|диффуз|икд|adc|[тt][12]|flair|флаир|swi|stir|стир)',
    'расстояни|накоплени|диффузи|ограничени[а-я]* диффузи|кровоизлияние внутри',
    '(?:экзо|эндо)фитн|(?:инфильтративн|экспансивн)[а-я]* рост|перекрут',
    'связ(?:ь|и) с |контраст |нов(?:ых|ого) ',
    '(?:ложн|посттравматическ)[а-я]* аневризм|псевдоаневризм',
    '(?:втор|трет)[а-я]+ (?:так|аналогич|подобн|справа|слева|\\d)',
    '(?:микро)?кальцинаты?$',
    'рядом |ещ[её] |аналогичн|подобн|так(?:ой|ое|ая|ие) же',
    'сужени[а-я]* просвета|просвет (?:не )?сужен',
    'от[её]к (?=со? (?:сдавлени|компресси|смещени|дислокаци))',
    '(?:жиров|солидн|кистозн|мягкотканн)[а-я]* компонент',
  ].join('|')})`,
  'i',
);
/** «31 мм в инфраренальном отделе», «PI-RADS 4» */
const SIZE_OR_CATEGORY =
  /^(?:\d[\d., ×]*(?:мм|см) |[yсcмmрp]*[тt] ?[0-4][а-дa-d]?(?: ?[nн] ?[0-3х][а-сa-c]?)?(?: ?[mм] ?[01х][а-сa-c]?)?(?:$| (?=прораста|инвази|с инвази))|(?:категория )?(?:[a-zа-я]+[- ]?(?:rads|р[аэ]дс)|bosniak) [\da-zа-я]+$|кт-? ?[0-4]$|(?:(?!фетальн|эмбриональн)[а-я]+ |[\div]+ )?(?:степень|стадия|тип|категория|класс)(?: |$))/;
/** «Вероятно метастаз» */
const GUESS = /^(?:вероятн[а-я]*|возможно|предположительно|по-?видимому|подозрение на) /;

const OTHER_SIDE =
  /^в (?:лев|прав)(?:ой|ом) (?:лимфоузел|узел|узлы|киста|кисты|очаг|образование|конкремент|камень|полип|выпот|жидкость)(?![а-я])|^(?:[а-я]+ )?(?:лев|прав)(?:ый|ая|ое) (?:не|без|в норме|обычн|расшир|сужен|увелич|уменьш)|(?:ен|на|но) (?:лев|прав)(?:ый|ая|ое)$/;

const namesOrgan = (text: string): boolean => placesIn(text).some(isOrgan);

function isOfLastFinding(text: string, facts: string): boolean {
  if (SIZE_OR_CATEGORY.test(facts) || isGrade(facts) || isUnknownGrade(facts)) return true;
  if (/^рядом со? /.test(text) && !namesFinding(text)) return true;
  // «Венозная ангиома рядом»
  if (/ рядом$/.test(facts) && !placesIn(text).some(isOrgan)) return true;
  return (
    (DETAIL.test(text) || isOpinion(facts) || GUESS.test(facts)) &&
    !placesIn(text).some((place) => isOrgan(place) || place === 'bone')
  );
}

const isOfArtery = (title: string): boolean => placesIn(title).some((place) => place.startsWith('artery/'));

/** Words that mean the section's own structure, or what lies in or beside it. */
const OF_SECTION: ((phrase: NextPhrase) => boolean)[] = [
  // «Почки не изменены, конкрементов в них нет» names itself what it goes on about.
  ({ facts }) => AT_IT.test(facts) && !namesOrgan(facts.slice(0, facts.search(AT_IT))),
  // «Проток не расширен» is said of the pancreas, too.
  ({ text, facts, title, ready }) =>
    /^проток/.test(facts) && placesIn(text).length === 0 && /проток/i.test(`${title} ${ready}`),
  ({ text, facts }) => /(?:^| )паренхим/.test(facts) && placesIn(text).length === 0,
  // «Инфильтрация клетчатки», but not «подкожная клетчатка»
  ({ facts, hasFat }) =>
    ((BARE_FAT.test(facts) && !hasFat) || AROUND_IT.test(facts)) &&
    !placesIn(facts).some((place) => place !== 'fat' && isOrgan(place)),
  ({ facts, namesStructure }) => {
    const rest = facts.replace(IN_PART, '');
    return rest !== facts && placesIn(rest).length === 0 && !namesStructure(rest);
  },
  // «Состояние после дискэктомии L5-S1», «рецидив грыжи 5 мм», «секвестр за телом S1»
  ({ text, facts, title }) =>
    isSegmentTitle(title) &&
    factLevels(facts).every((level) => /секвестр/.test(facts) && segmentLevel(title).split('-').includes(level)) &&
    (OF_DISC.test(facts) || (DISC_FINDING.test(facts) && statesFinding(text) && !OTHER_DISCS.test(facts))),
  // «Межмышечная гематома»: between those that were named.
  ({ facts, title }) => /^(?:меж|внутри)мышечн/.test(facts) && /мышц/i.test(title),
  // «Правый сустав без изменений», after what the left one has
  ({ text, facts }) => /^(?:прав|лев)[а-я]+ (?:[а-я-]+ )?сустав/.test(facts) && !statesFinding(text),
  ({ text, facts }) => GAP.test(facts) && !namesOrgan(text),
  // «Атеросклеротические изменения» after a stenosis
  ({ facts, title }) => /^атеросклеро/.test(facts) && isOfArtery(title),
  // «Стенозов нет»
  ({ facts, title }) =>
    /^(?:[а-я]+ (?:значимых )?)?(?:стеноз|сужени|окклюзи)[а-я]* (?:нет|не [а-я]+)$/.test(facts) && isOfArtery(title),
  // «Компенсаторно расширен левый», after the sinus on the right
  ({ text, facts, namesStructure }) => OTHER_SIDE.test(facts) && !placesIn(text).length && !namesStructure(text),
  // «Надколенник смещён», «связка не изменена»
  ({ facts, title, ready }) =>
    (/^связк[аи] (?:не |без |цел)/.test(facts) && /связк/i.test(`${title} ${ready}`)) ||
    (/^сухожилие (?:не |без |цел|ретраг|утолщ|истонч|смещ|неоднород|отечн|разволок)/.test(facts) &&
      /сухожили/i.test(title)),
  // «Очаг в мозжечке», «отёк»
  ({ facts, title }) => /^(?:[а-я]+ )?от[её]к$/.test(facts) && placesIn(title).includes('cerebellum'),
  // «Отёк передней группы»: of the part of the leg that is described.
  ({ facts, title }) =>
    /^мышцы/i.test(title) &&
    /(?:передн|задн|медиальн|латеральн)[а-я]+ групп/.test(facts) &&
    !/б[её]д|голен/.test(facts),
  ({ facts, title }) => TUNNEL.test(facts) && /связки/.test(title),
];

/** A size, a grade or another property of the finding that was told last. */
function describesFinding({ text, facts, namesSection }: NextPhrase): boolean {
  // «Капсула не изменена» may have a section.
  if (/^капсул/.test(facts) && (/^капсулит/.test(facts) || namesSection())) return false;
  return (isOfLastFinding(text, facts) && !DISC_FINDING.test(facts)) || (MORE_OF_IT.test(text) && !namesOrgan(text));
}

export const goesOnAboutLast = (phrase: NextPhrase): boolean =>
  OF_SECTION.some((means) => means(phrase)) || describesFinding(phrase);
