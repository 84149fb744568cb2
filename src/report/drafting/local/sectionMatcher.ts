// no-i18n-file: section titles and spoken Russian
import type { SectionHeading } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { claimsIn } from '../../language/denials/claims.ts';
import { statesFinding } from '../../language/denials/contradiction.ts';
import { namesFinding } from '../../language/denials/findings.ts';
import { saysAllNormal } from '../../language/denials/ordinary.ts';
import { isOrgan, placesIn } from '../../language/denials/places.ts';
import { factLevels, factText } from '../../language/factText.ts';
import { distinct } from '../../language/forms.ts';
import { isGrade, isOpinion, isUnknownGrade } from '../../language/qualifying.ts';
import { isSegmentTitle, segmentLevel, segmentSection } from '../../language/segments.ts';
import {
  indexByName,
  isNamedByHeading,
  isNameless,
  OTHERS,
  POSTERIOR_ELEMENTS,
  SACRUM,
  sectionAgrees,
  sectionRouter,
  VERTEBRAL_BODIES,
} from '../sections.ts';
import { chestTitles, isOfLung } from './chestSections.ts';
import { type Cues, pairKeys, stemsOf } from './cues.ts';
import { heartSection } from './heartSections.ts';
import { limbSection } from './limbSections.ts';
import { otherOrgans } from './otherOrgans.ts';
import { type Fit, sectionWords } from './sectionWords.ts';
import type { Vocabulary } from './vocabulary.ts';

export interface SectionMatcher {
  /** The section with this title or alias; −1 for none or several. */
  index(name: string): number;
  /** The sections that a phrase speaks of. Only a phrase with exactly one can be placed by itself. */
  candidates(text: string, previous?: number): number[];
  /**
   * The section of a phrase, by all that sections name; −1 when nothing tells. What names nothing goes on about the
   * `previous` one, and stays under its `heading` until it names something else.
   */
  sectionOf(text: string, previous?: number, heading?: number): number;
}

/** These decide alone, whatever else the phrase names. */
const OPENINGS: [RegExp, title: string][] = [
  [
    /^(?:анамнез|в анамнезе|показания|жалобы)(?=[\s:]|$)|^состояние после (?:операции|оперативного лечения|артроскопии|травмы)$/,
    'Показания',
  ],
  [
    /^(?:(?:закрыт|туп|открыт|сочетанн|политравм)[а-я]* )?(?:поли)?травма(?: (?:живота|груди|грудной клетки|головы|таза|конечности))?$/,
    'Показания',
  ],
  [
    /^(?:состояние )?после (?:[а-я]+ )?(?:лучев|химио|радио|гормоно|неоадъювант|лечени|ковид|covid|коронавирус|дтп|падени)[а-я]*(?: терапии| лечения| инфекции)?$|^(?:ранний |поздний )?послеоперационный период|^контроль(?: (?:после|через) .*| лечения)?$|^(?:пост|пре|пери)?менопауза(?: \d+ [а-я]+)?$|^\d+ день (?:менструального )?цикла$/,
    'Показания',
  ],
  [
    /^(?:по )?(?:критери[а-я]* )?recist|^(?:частичн|полн)[а-я]* (?:[а-я]+ )?(?:ответ|регресс)[а-я]*(?: на | по |$)|^(?:стабилизаци|прогресси)[а-я]*(?: (?:основного )?(?:заболевани|процесс)[а-я]*)?(?: по .*)?$/,
    'Сравнение',
  ],
  [
    /^(?:мрт? )?(?:в сравнении|по сравнению|сравнение|см[.\s]+заключение|(?:(?:картин|изменени|без|отрицательн|положительн|существенн|значим)[а-я]* ){0,3}(?:в )?динамик)/,
    'Сравнение',
  ],
  [
    /^(?:методика|исследование выполнено)(?=[\s:]|$)|^(?:(?:исследование|качество|изображения) )?(?:мало|не)информатив|^(?:[а-я]+ )?артефакт[а-я]* (?:от дыха|от движ|движ|от брекет|от металл|от протез)|(?:двигательн|динамическ|дыхательн)[а-я]* артефакт|^качеств[а-я]* (?:[а-я]+ ){0,2}(?:снижен|ограничен|неудовлетворит|низк)|^(?:снижен|низк)[а-я]* качеств/,
    'Методика',
  ],
];
const NEVER_GUESSED = /анамнез|^(?:[а-я]+ )?(?:был[аи]? )?оперирован|в прошлом|рекоменд|^(?:ранее|предыдущ)/;
const OPERATED = /^(?:был[аи]? )?оперирован[аы]?,? /i;
const PAST = / в анамнезе[.\s]*$/i;
const OPERATION = /эктоми|пластик|операци|резекц|декомпресс|протез|стент|шунт|томи[яи]/;
const GENERAL_NAME = /^(?:описание|сегмент|методика|показания|сравнение|заключение|рекомендации)/;
const ROOT = /кореш(?:ка|ок|ку|ком)\s+[clst]\d\d?(?![\d-])/g;

/** A phrase belongs to a section that fits it this well, and so much better than the next. */
const ENOUGH = 0.65;
const AHEAD = 1.15;
/** What the rules above find counts as much as a title's word. */
const RULE = 1.5;
/** So well has a structure to be named to lead away from a heading, or from what was spoken of last. */
const LEADS_AWAY = 2;
/** Of a phrase that is said of one section in so many words, as «жидкости нет» of a joint. */
const KNOWN_WHOLE = 2.5;
const NAMED = 0.8;
const OF_BREAST =
  /^(?!.*(?:складк|кож|сос[ок])).*(?:^| )(?:асимметри|[а-я]*кальцинат|рубе?ц|липом|гамартом|тип (?:[а-я]+ )?плотности|плотность)/;
/** «Перегородки в ней тонкие», «там же свободное тело», «вокруг него отёк»: where the last finding is. */
const AT_IT =
  /(?:^| )(?:там|здесь|тут) же(?![а-я])|(?:^| )(?:в|на|из|от|к|за|под|над|вокруг|внутри|около|возле|со?|между|вдоль) (?:ней|нее|него|нем|нему|ним|них|ними)(?![а-я])/;
/** «Клетчатка вокруг уплотнена», «окружающая клетчатка тяжистая» */
const AROUND_IT =
  /(?:^| )вокруг(?= не |$| [а-я]+(?:[её]н|ен[аоы]|на|но|ны|ая|ые)(?: |$))|^(?:окружающ|прилежащ|прилегающ|перифокальн)[а-я]+ (?:[а-я]+ )?клетчатк/;
const BARE_FAT = /(?<!(?:ая|[оеы]й|ую) )(?<![а-я])клетчатк|(?:окружающ|прилежащ|прилегающ)[а-я]+ клетчатк/;
/** «В дистальном отделе конкремент»: of what was named before. */
const IN_PART =
  /^(?:в|на|по|из) (?:(?:его|ее|их) )?(?:дистальн|проксимальн|средн|верхн|нижн|терминальн|начальн|интрапанкреатическ|(?:ретро|супра)дуоденальн)[а-я]+ (?:отдел|трет|част|порци|полюс)[а-я]* |^в синусе |^в ложе | в (?:дистальн|проксимальн|верхн|нижн|терминальн|начальн)[а-я]+ (?:отдел|трет|част|порци)[а-я]*$|^(?:в|по|на) (?:области|зоне|проекции) (?:анастомоза|культи|рубца|шва|ложа|резекции|операции) /;
/** «Он выходит на нижнюю поверхность», «волокна её отёчны» */
const OF_IT = /^(?:он|она|оно|они) |(?:^| )(?:ее|его|их)(?![а-я])/;
const EJECTION = /(?<![а-яё])фв(?![а-яё]| (?:лж|пж|лев|прав))/gi;
/** What lies in a cavity, and in no organ. */
const FREE = ['fluid', 'gas'];
/** Parts of a segment that are said after its disc. */
const OF_DISC = /секвестр|миграци|отверсти|фрагмент диска|карман|рецессус|корешков[а-я]+ канал|фораминальн/;
/** «Отрыв связки от лодыжки», «разрыв губы с переходом на бицепс»: of what is torn. */
const TORN_FROM = /((?:от|раз)рыв[а-я]* [а-яё -]+?) (?:от|с (?:переходом|распространением) на) [а-яё -]+/i;
/** Of no bone: «гематома 40 мм», «абсцесс», and «отёк» after a torn tendon. */
const SWELLING =
  /^(?:(?:умеренн|выраженн|незначительн|небольш|обширн|подкожн)[а-я]+ )?(отек|гематома|абсцесс|язва)(?: (?:до |около )?\d.*)?$/;
/** After an arthrosis it lies beside the joint, and after a torn ligament maybe in it. */
const BESIDE_JOINT = /^(?:[а-я]+(?:ый|ая|ое) )?(?:ганглион|ганглий|ганглиев[а-я]+ киста|липома|серома)(?![а-я])/;
/** «Каналы не расширены» after a ligament's reconstruction. */
const TUNNEL = /^(?:(?:костн|бедренн|большеберцов)[а-я]+ )?(?:канал|туннел)[а-я]*(?= |$)/;
/** «Диастаз 20 мм», «зазор до 3 мм»: of what was named before. */
const GAP =
  /^(?:[а-я]+(?:ый|ое|ая) )?(?:анкер|фиксатор|винт|кейдж|пластина|конструкция|ретропульси|концы|края разрыва|диастаз|ретракци|расхождени|зазор|фрагмент|отломк|отломок)[а-я]*(?= |$)/;
/** «5 узлов до 8 мм» after a tumour of the rectum, and of what else has no nodules of its own. */
const BARE_NODES = /^(?:(?:\d+|[а-я]+) )?узл(?:ы|а|ов)(?![а-я])/;
const HOLLOW = /кишка|кишечник|пузырь$|сосуды$|почки/i;
const SIZE_OF_SOMETHING = /^[а-я]+ (?:до |около )?\d[\d., ×-]*(?:мм|см|мл|%)$/;

/** Enough to prefer a section to those that take everything. */
const HINTED = 0.3;
const GENERAL_SECTIONS = [
  /^(?:дополнит|прочее|прочие|друг|внесердечн)/,
  /мягк[а-я]+ ткан/,
  /клетчат/,
  /^(?:вещество головного мозга|средостение|описание)$/,
];

/** What a study of the head finds without telling where. */
const BRAIN = 'Вещество головного мозга';
/** «В левой половине участок 4 мм»: of what the study is about. */
const MAIN = [BRAIN, 'Гипофиз', 'Ретробульбарная клетчатка', 'Клетчаточные пространства и мышцы'];
const ADENOMA = /^(?:[а-я]+ )?(?:макро|микро)?аденома(?![а-я])/;
/** It leaves room for other changes, and answers what was asked. */
const NO_CHANGE_OF_A_KIND =
  /^(?:признаков )?(?:(?:пост)?травматическ|остр)[а-я]+ (?:изменений|патологии|повреждений) |^(?:признаков )?(?:внутричерепн|черепно-?мозгов)[а-я]+ (?:травмы|повреждений) /;
const NO_CANCER =
  /^(?:убедительных )?(?:признаков |данных за )?(?:наличи[ея] )?(?:рак[а]?|опухол[а-я]+|злокачествен[а-я]+)(?: не [а-я]+| нет)$/;
const LESION =
  /^(?:признак[а-я]* )?(?:атрофи|(?:[а-я]+ )?(?:очаг|микро(?:кровоизл|геморр)|пневмоцефал|ишеми|инфаркт|инсульт|(?:нарушени[ея]|недостаточность) мозгового кров))/;

const OTHER_DISCS = /остальн|друг|вс[ехя]|множественн|диск(?:и|ов|ах)(?![а-я])/;
const DISC_FINDING = /грыж(?!\S* шморл)|фиброзн\S* кольц|протрузи|экструзи|секвестр|выбухани|пролапс/;

/** A segment's description takes in its disc and its part of the canal. */
export const DESCRIBED_BY_SEGMENT = ['Межпозвонковые диски', 'Позвоночный канал'];

/** What a finding reaches to or leaves alone: «аденома с инвазией кавернозного синуса», «доля вдаётся в мочевой пузырь». */
const REACHES_TO = new RegExp(
  `,? (?:${[
    '(?=(?:между|за сч[её]т|вследствие|на фоне|из-за|обусловлен[а-я]*) )',
    'со? (?=(?:[а-я]+(?:ым|им) )?(?:компонентом|фрагментом|отломком) )',
    '(?=рядом со? )',
    '(?=(?:с )?(?:коллапс|спадени)[а-я]* )',
    'без (?:признаков )?(?=компресси|сдавлени|деформаци|инвази|вовлечени|смещени|масс-?[ -]?эффект|свищ|связ)',
    'со? (?=(?:[а-я]+(?:ым|им|ой|ей) )?(?:распространени|прорыв|обтураци|окклюзи|стенозом|сужением|инвази|прорастани|врастани|переход|вовлечени|сдавлени|компресси|деформаци|затек|пролабировани|от[её]ком|смещением (?:отлом|фрагмент|срединн)|масс-эффект|абсцесс|обрастани|тромб|петл|придатк))',
    '(?=(?:содерж|вда|выпячива|выступа|прораста|враста|пролабиру|распространя|прилеж|прилега|сдавлива|сужа(?=[ею]т [а-я]+ )|смеща(?=ет [а-я]+ )|смеща(?=ют [а-я]+ )|деформиру|оттесня|охватыва|инфильтриру|достига|гранич)[а-яё]+ [а-я])',
  ].join('|')})`,
  'i',
);

/** What belongs to the haematoma or the infarct, after its effect on the ventricles or the sulci was told. */
const OF_BRAIN: [RegExp, after: string[]][] = [
  [/^(?:[а-я]+ )?(?:перифокальн|перитуморальн|перитуморозн|вазогенн)[а-я]+ от[её]к/, ['ventricle', 'midline']],
  [/^(?:[а-я]+ )?геморрагическ[а-я]+ (?:пропитыван|трансформац|имбибиц)/, ['ventricle', 'midline', 'sulci']],
];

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

const field = (text: string): string => ` ${stemsOf(text).join(' ')} `;

const OF_BODIES = /метаста(?!.*спинн)|гемангиом|перелом(?!.*(?:отростк|дуг[аи]|зуб))/;
const OF_BONES =
  /травматическ[а-я]* изменени|^(?:(?:признаков|линий|свежих|компрессионных|патологических|острых) )*перелом[а-я]* (?:нет|не )/;
const isVertebra = (level: string) => /^[ctl]\d+$/.test(level);

function spineTitles(facts: string, levels: string[]): string[] {
  const sacralCyst = levels.length === 1 && /^s[1-5]$/.test(levels[0]!) && /(?<![а-я])кист[аы]/.test(facts);
  return [
    /ось\s+позвон|поясничн[а-я]*\s+лордоз/.test(facts) && 'Ось и нумерация позвонков',
    /тел[оаеу]\s+[a-z]\d\d?\s+позвонк/.test(facts) && VERTEBRAL_BODIES,
    /периневральн/.test(facts) && levels.every((level) => /^[ct]/.test(level)) && 'Позвоночный канал',
    // Of a vertebra: «снижение высоты на треть», «до 40 %»
    /высот[а-я]* (?:тела )?(?:снижена )?(?:на|до|менее|более) (?:1\/|треть|половин|четверт|\d+ ?(?:%|процент))/.test(
      facts,
    ) &&
      !/диск/.test(facts) &&
      VERTEBRAL_BODIES,
    // «Снижение высоты Th12»: no disc has one level.
    // A canal, when nothing else is named.
    /^(?:[а-я]+ )*(?:стеноз|сужени)[а-я]* [clst]\d/.test(facts) && 'Позвоночный канал',
    /^(?:(?:признак|центральн|абсолютн|относительн|дегенеративн|вторичн|умеренн|выраженн)[а-я]* )*стеноз[а-я]*(?: нет| не [а-я]+)?$/.test(
      facts,
    ) && 'Позвоночный канал',
    /высот/.test(facts) && !/диск/.test(facts) && /^[a-z]\d+$/.test(levels.join()) && VERTEBRAL_BODIES,
    /спондилоартроз|фасеточн/.test(facts) && facts.includes('сустав') && POSTERIOR_ELEMENTS,
    // In a lumbar template another name of «Крестцовый отдел».
    sacralCyst && 'Крестцовый канал',
    // «Шейный остеохондроз» is not about the cervical lordosis.
    // Nobody means the brain.
    /^мозг(?![а-я])/.test(facts) && 'Спинной мозг',
    /демиелин|миелит(?! сустав)|рассеянн[а-я]+ склероз/.test(facts) && !/остеомиелит/.test(facts) && 'Спинной мозг',
    /(?:^| )спондил[её]з/.test(facts) && VERTEBRAL_BODIES,
    /остеохондроз/.test(facts) && levels.length === 0 && DESCRIBED_BY_SEGMENT[0],
  ].filter((title) => typeof title === 'string');
}

const staysWithin = (pair: string, levels: readonly string[]) =>
  levels.every((level) => level === pair || pair.split('-').includes(level));

/** «грыжа L4-L5 с компрессией корешка L5» is about one segment: gives it without its roots, or null for several. */
function withoutOwnRoots(facts: string, levels: string[]): string | null {
  const pair = levels.find((level) => level.includes('-'));
  if (!pair || !staysWithin(pair, levels)) return null;
  const rest = facts.replace(ROOT, ' ');
  return distinct(factLevels(rest)).length === 1 ? rest : null;
}

export function sectionMatcher(
  sections: (SectionHeading & { x?: string })[],
  cues: Cues,
  known: Vocabulary,
): SectionMatcher {
  const names = indexByName(sections.map(({ t, aliases = [] }) => [t, ...aliases].map((name) => low(name).trim())));
  const index = (name: string) => names.get(low(name)) ?? -1;
  const isPlain = (at: number) => at >= 0 && !sections[at]!.k;
  const isSegment = (at: number) => isSegmentTitle(sections[at]?.t ?? '');
  const isSpine = index(VERTEBRAL_BODIES) >= 0;
  // Of a joint it is the fat under the skin.
  const hasFat = [...names.keys()].some((name) => name.includes('клетчат')) || index('Полость сустава') >= 0;
  const route = sectionRouter(sections);
  const fields = [...names]
    .filter(([name, at]) => name.length > 3 && !GENERAL_NAME.test(name) && !isNameless(sections[at]?.t ?? ''))
    .map(([name, at]) => ({ stems: field(name), at, isFinding: statesFinding(name) }));

  const bones = index('Кости');
  const softTissue = sections.findIndex(({ t }) => /мягкие ткани$/i.test(t));
  const hasRoots = sections.some(({ t }) => /кореш/i.test(t));

  /** Without a section of their own, roots are described with their segment: C6 leaves the canal between C5 and C6. */
  function sectionOfRoot(facts: string, previous: number): number {
    if (!isSpine || hasRoots || !/кореш/.test(facts) || /-/.test(factLevels(facts).join())) return -1;
    const [, part, number] = /кореш[а-я]+ ([ct])(\d\d?)/.exec(facts) ?? [];
    const isNear =
      !part ||
      segmentLevel(sections[previous]?.t ?? '')
        .split('-')
        .includes(part + number);
    if (isSegment(previous) && isNear) return previous;
    const own = part === 'c' ? segmentSection([...sections], `c${Number(number) - 1}-c${number}`) : -1;
    return own >= 0 ? own : index('Позвоночный канал');
  }

  /** By cue, title or alias. The «матки» of «шейка матки» does not name the section «Матка» as well. */
  function namedSections(text: string): number[] {
    const stems = field(text);
    const cued = pairKeys(text).flatMap((key) =>
      cues.has(key) ? { stems: ` ${key} `, at: index(cues.get(key)!) } : [],
    );
    const found = [...cued, ...fields].filter((name) => isPlain(name.at) && stems.includes(name.stems));
    const standsAlone = (name: string) =>
      found
        .filter((other) => other.stems !== name && other.stems.includes(name))
        .reduce((rest, longer) => rest.replaceAll(longer.stems, ' | '), stems)
        .includes(name);
    return found.filter((name) => standsAlone(name.stems)).map(({ at }) => at);
  }

  /** Where the brain is described the pituitary is only a part. */
  const main = sections.findIndex(({ t }) => t === MAIN.find((title) => sections.some((one) => one.t === title)));

  function candidates(text: string, previous = -1): number[] {
    const facts = factText(text);
    const opening = OPENINGS.find(([pattern]) => pattern.test(facts));
    if (opening) return [index(opening[1])].filter((at) => at >= 0);
    if (NEVER_GUESSED.test(facts)) return [];

    const levels = distinct(factLevels(facts));
    const routed = [route(text).to];
    if (isSpine) {
      if (levels.length > 1) {
        const oneSegment = withoutOwnRoots(facts, levels);
        if (oneSegment === null) return [];
        routed.push(route(oneSegment).to);
      }
      routed.push(...spineTitles(facts, levels).map(index).filter(isPlain));
      if (levels.length === 0 && isSegment(previous) && /на (?:этом|том же) уровне/.test(facts)) routed.push(previous);
    }
    // Also «перелом локтевого отростка», whose name a bursa has as well.
    if (/остеохондральн|хондромаляци(?!.*надколен)/.test(facts) && index('Суставной хрящ') >= 0)
      return [index('Суставной хрящ')];
    if (
      /перелом|костно-? ?травматич|плоскостоп|синостоз|коалици|импинджмент[а-я]* (?:смешанн|(?:по )?тип)|(?:^| )(?:cam|кам|pincer|пинсер)(?![а-яa-z])/.test(
        facts,
      )
    )
      routed.push(bones);
    else if (/вывих(?!.*(?:сухожил|бицепс|нерв|диск|надколен|головки длинн))/.test(facts))
      routed.push(index('Суставы') < 0 ? index('Кости') : index('Суставы'));
    if (/^(?:[а-я]+ )?бурсит(?: \d.*)?$/.test(facts)) routed.push(sections.findIndex(({ x }) => /сумк/i.test(x ?? '')));
    const found = distinct([...routed.filter((at) => at >= 0), ...namedSections(text)]);
    // «Артроз таранно-ладьевидного сустава»; others have a section of their own.
    if (found.length === 0 && /(?:^| |остео)артр(?:оз|ит)/.test(facts))
      found.push(
        ...[index('Суставные щели и поверхности'), index('Суставы'), bones].filter((at) => at >= 0).slice(0, 1),
      );
    return found.some(isSegment) ? found.filter((at) => !DESCRIBED_BY_SEGMENT.includes(sections[at]!.t)) : found;
  }

  const words = sectionWords(sections, known);
  const described = sections.flatMap(({ t, k }, at) => (k || (isNameless(t) && !/^описание$/i.test(t)) ? [] : [at]));
  const others = index(OTHERS) >= 0 ? index(OTHERS) : sections.findIndex(({ t }) => GENERAL_SECTIONS[0]!.test(low(t)));
  const organs = otherOrgans(sections);

  function rank(text: string, previous: number, heading: number): Fit[] {
    const fits = new Map(words.fits(text).map((fit) => [fit.to, fit]));
    const ruled = candidates(text, previous);
    for (const to of ruled) {
      const { score, named, first } = fits.get(to) ?? { score: 0, named: 0, first: 0 };
      const more = RULE / Math.sqrt(ruled.length);
      fits.set(to, { to, score: score + more, named: named + more, first });
    }
    // Under a segment's heading «выбухание диска» is that segment's; among the discs it would lose its level.
    const underSegment = isSegment(heading);
    return [...fits.values()]
      .filter(({ to }) => !(underSegment && DESCRIBED_BY_SEGMENT.includes(sections[to]!.t)))
      .filter(({ to }) => (isSegment(to) ? ruled.includes(to) : sectionAgrees(sections[to]!.t, text)))
      .sort((a, b) => b.score - a.score);
  }

  /** A level without another structure is that of a disc, unless something else is being described level by level. */
  function sectionOfLevel(text: string, [best]: Fit[], before: number): number {
    const levels = isSpine ? distinct(factLevels(factText(text))) : [];
    const pair = levels.find((level) => level.includes('-'));
    const isHernia = DISC_FINDING.test(low(text));
    const isDisc = (at: number) => isSegment(at) || DESCRIBED_BY_SEGMENT.includes(sections[at]!.t);
    if (!pair || (best && best.score >= 1 && !isDisc(best.to) && !isHernia)) return -1;
    const onlySays =
      !namesFinding(low(text)) && !words.namesStructure(text) && claimsIn(text).some(({ general }) => !general);
    if (onlySays && isPlain(before) && !isSegment(before)) return before;
    // «Секвестр диска L5-S1 за телом S1»
    const isOne = withoutOwnRoots(factText(text), levels) !== null || (isHernia && staysWithin(pair, levels));
    const own = isOne ? segmentSection([...sections], pair) : -1;
    if (own >= 0) return own;
    // A stretch of the canal, as in «эпидуральная гематома C4-C7».
    return best && best.score >= 1 && !isHernia ? best.to : index(DESCRIBED_BY_SEGMENT[0]!);
  }

  /** «По сравнению с мартом грыжа L5-S1 уменьшилась до 5 мм» tells what is there now. */
  function comparesFinding(text: string, title: string): boolean {
    if (title !== 'Сравнение' || !statesFinding(text)) return false;
    const [best] = words.fits(text);
    return distinct(factLevels(factText(text))).length > 0 || (best?.named ?? 0) >= ENOUGH;
  }

  const isFound = (text: string) => statesFinding(text) || /\d\s*[мс]м(?![а-я])/.test(factText(text));

  /**
   * No finding stays out because no section knows its words: a renal cyst beside the spine, «фабелла 9 мм» in a knee. One
   * that names no structure may belong anywhere.
   */
  function generalSection(text: string, previous: number, best?: Fit): number {
    // «Дисплазия тазобедренных суставов»: of the joint itself.
    const joint = described.find((at) => /^(?:кости|суставы)$/i.test(sections[at]!.t));
    if (joint !== undefined && statesFinding(text) && /сустав|сочленени/i.test(text) && !placesIn(text).some(isOrgan))
      return joint;
    // «Контузия L3», «лимбус L4»
    const levels = factLevels(factText(text));
    if (isSpine && statesFinding(text) && levels.some(isVertebra) && !placesIn(text).some(isOrgan))
      return index(VERTEBRAL_BODIES);
    // «Болезнь Паркинсона», «симптом ласточкиного хвоста утрачен»
    if (main >= 0 && /^(?:болезнь|синдром|симптом) /.test(low(text)) && !placesIn(text).some(isOrgan))
      return previous >= 0 ? previous : main;
    if (!isFound(text)) return /^симптом /.test(low(text)) ? previous : -1;
    if (!words.namesStructure(text) && !placesIn(text).some(isOrgan)) return previous >= 0 ? previous : main;
    if (others >= 0 && organs.isHinted(text)) return others;
    if (best && best.named >= HINTED) return best.to;
    // «Синехии» are no bone's, whatever the last section is called.
    const isOfBones = distinct(factLevels(factText(text))).length > 0 || placesIn(text).some((one) => !isOrgan(one));
    const open = described.filter((at) => isOfBones || !/^кости(?! и мягк)/.test(low(sections[at]!.t)));
    for (const title of GENERAL_SECTIONS) {
      const general = open.findLast((at) => title.test(low(sections[at]!.t)));
      if (general !== undefined) return general;
    }
    return open.at(-1) ?? -1;
  }

  /** «Эрозии» stand where the ready text says «без эрозий». */
  function deniesFinding(at: number, text: string): boolean {
    const denied = claimsIn(sections[at]?.x ?? '').flatMap((claim) => [...claim.denied]);
    return claimsIn(text).some((claim) =>
      denied.some((trait) => claim.named.has(trait) || (FREE.includes(trait) && claim.denied.has(trait))),
    );
  }

  /** What only a study of this region understands without another word. */
  function sectionOfRegion(text: string, previous: number): number {
    const [facts, before] = [factText(text), sections[previous]?.t];
    // «Гипокинез там же» makes no sense elsewhere.
    if (AT_IT.test(facts)) return -1;
    if (index('Миокард') >= 0) return index(heartSection(facts, before));
    const tissue = index('Ткань молочных желёз');
    if (tissue >= 0) return OF_BREAST.test(facts) && !placesIn(text).length ? tissue : -1;
    if (sections[index('Лёгкие')]?.t !== 'Лёгкие') return -1;
    const found = chestTitles(facts, before).map((title) => sections.findIndex(({ t }) => title.test(t)));
    return found.find((at) => at >= 0) ?? -1;
  }

  function sectionOf(text: string, previous = -1, heading = -1): number {
    const facts = factText(text);
    const opening = OPENINGS.find(([pattern]) => pattern.test(facts));
    if (opening && !comparesFinding(text, opening[1])) return index(opening[1]);
    // «Вывих в анамнезе» is history, and «холецистэктомия в анамнезе» tells what isn't there.
    if (PAST.test(text))
      return OPERATION.test(facts) ? sectionOf(text.replace(PAST, ''), previous, heading) : index('Показания');
    if (/^рекоменд/.test(facts)) return sections.findIndex(({ k }) => k === 'rec');
    const goesOn = previous >= 0 && !sections[previous]!.k && !isNamedByHeading(sections[previous]!.t);
    if (goesOn && /^ранее (?:до |около )?(?:\d|был|отмеч|перен)/.test(facts)) return previous;
    // «Оперирован L4-L5, ламинэктомия»
    const operation = text.replace(OPERATED, '');
    if (operation !== text && OPERATION.test(low(operation))) return sectionOf(operation, previous, heading);
    if (NEVER_GUESSED.test(facts)) return heading;
    if (described.length === 1) return described[0]!;
    if (heading < 0 && index(BRAIN) >= 0 && NO_CHANGE_OF_A_KIND.test(facts)) return index(BRAIN);
    // The prostate is examined for one.
    if (heading < 0 && index('Переходная зона') >= 0 && NO_CANCER.test(facts)) return index('Предстательная железа');
    // «Без травматических изменений» answers why the study was made.
    const ofBones = isSpine ? index(VERTEBRAL_BODIES) : bones;
    if (ofBones >= 0 && index(BRAIN) < 0 && heading < 0 && OF_BONES.test(facts) && !placesIn(text).some(isOrgan))
      return ofBones;
    if (previous < 0 && heading < 0 && saysAllNormal(text)) return -1;
    const ofRegion = sectionOfRegion(text, previous);
    if (ofRegion >= 0) return ofRegion;
    const tracts = index('Свищевые ходы');
    if (tracts >= 0 && /^(?:[а-я-]+ ){0,2}свищ/.test(facts)) return tracts;
    if (tracts >= 0 && /^(?:[а-я-]+ )?абсцесс(?!.*(?:свищ|ход))/.test(facts)) return index('Клетчаточные пространства');
    // «Аденома прорастает в клиновидную пазуху»
    if (heading < 0 && sections[main]?.t === 'Гипофиз' && ADENOMA.test(facts)) return main;
    // «Очаги перивентрикулярно и инфратенториально» are told of once, with the hemispheres.
    const isOfLobes = placesIn(text).includes('brain/lobes');
    if (index(BRAIN) >= 0 && isOfLobes && /(?:инфра|суб)тенториальн/.test(facts)) return index(BRAIN);
    const before = placesIn(sections[previous]?.t ?? '');
    const isOfBrain = OF_BRAIN.some(
      ([what, after]) => what.test(facts) && after.some((place) => before.includes(place)),
    );
    if (index(BRAIN) >= 0 && heading < 0 && isOfBrain && !placesIn(text).some(isOrgan)) return index(BRAIN);
    // «Почки не изменены, конкрементов в них нет» names itself what it goes on about.
    // «Межмышечная гематома»: between those that were named.
    const isBetween = /^(?:меж|внутри)мышечн/.test(facts) && /мышц/i.test(sections[previous]?.t ?? '');
    const isAtIt = !placesIn(facts.slice(0, facts.search(AT_IT))).some(isOrgan) && AT_IT.test(facts);
    // «Состояние после дискэктомии L5-S1», «рецидив грыжи 5 мм», «секвестр за телом S1»
    const own = segmentLevel(sections[previous]?.t ?? '').split('-');
    const isOfDisc =
      isSegment(previous) &&
      factLevels(facts).every((level) => /секвестр/.test(facts) && own.includes(level)) &&
      (OF_DISC.test(facts) || (DISC_FINDING.test(facts) && statesFinding(text) && !OTHER_DISCS.test(facts)));
    // «Правый сустав без изменений», after what the left one has
    const isOtherJoint = /^(?:прав|лев)[а-я]+ (?:[а-я-]+ )?сустав/.test(facts) && !statesFinding(text);
    const isGap = GAP.test(facts) && !placesIn(text).some(isOrgan);
    // «Надколенник смещён», «связка не изменена»
    const isLigament =
      (/^связк[аи] (?:не |без |цел)/.test(facts) &&
        /связк/i.test(`${sections[previous]?.t} ${sections[previous]?.x}`)) ||
      (/^сухожилие (?:не |без |цел|ретраг|утолщ|истонч|смещ|неоднород|отечн|разволок)/.test(facts) &&
        /сухожили/i.test(sections[previous]?.t ?? ''));
    // «Отёк передней группы»: of the part of the leg that is described.
    const isGroup =
      /^мышцы/i.test(sections[previous]?.t ?? '') &&
      /(?:передн|задн|медиальн|латеральн)[а-я]+ групп/.test(facts) &&
      !/б[её]д|голен/.test(facts);
    const isTunnel = TUNNEL.test(facts) && /связки/.test(sections[previous]?.t ?? '');
    // «Инфильтрация клетчатки», but not «подкожная клетчатка»
    const isFat = BARE_FAT.test(facts) && !hasFat;
    const isAround =
      (isFat || AROUND_IT.test(facts)) && !placesIn(facts).some((place) => place !== 'fat' && isOrgan(place));
    // «Проток не расширен» is said of the pancreas, too.
    const isDuct =
      /^проток/.test(facts) &&
      placesIn(text).length === 0 &&
      /проток/i.test(`${sections[previous]?.t} ${sections[previous]?.x}`);
    const isParenchyma = /(?:^| )паренхим/.test(facts) && placesIn(text).length === 0;
    const inPart = facts.replace(IN_PART, '');
    const isPart = inPart !== facts && placesIn(inPart).length === 0 && !words.namesStructure(inPart);
    // «Атеросклеротические изменения» after a stenosis
    // «Очаг в мозжечке», «отёк»
    const isSwollen =
      /^(?:[а-я]+ )?от[её]к$/.test(facts) && placesIn(sections[previous]?.t ?? '').includes('cerebellum');
    const isArtery = placesIn(sections[previous]?.t ?? '').some((place) => place.startsWith('artery/'));
    const isOfArtery = /^атеросклеро/.test(facts) && isArtery;
    // «Стенозов нет»
    const saysOfArtery =
      /^(?:[а-я]+ (?:значимых )?)?(?:стеноз|сужени|окклюзи)[а-я]* (?:нет|не [а-я]+)$/.test(facts) && isArtery;
    // «Компенсаторно расширен левый», after the sinus on the right
    const isOtherSide =
      /^в (?:лев|прав)(?:ой|ом) (?:лимфоузел|узел|узлы|киста|кисты|очаг|образование|конкремент|камень|полип|выпот|жидкость)(?![а-я])|^(?:[а-я]+ )?(?:лев|прав)(?:ый|ая|ое) (?:не|без|в норме|обычн|расшир|сужен|увелич|уменьш)|(?:ен|на|но) (?:лев|прав)(?:ый|ая|ое)$/.test(
        facts,
      ) &&
      !placesIn(text).length &&
      !words.namesStructure(text);
    const isNamed = /^капсул/.test(facts) && (/^капсулит/.test(facts) || namedSections(text).length > 0);
    const isOfIt =
      isAtIt ||
      isDuct ||
      isParenchyma ||
      isAround ||
      isPart ||
      isOfDisc ||
      isBetween ||
      isOtherJoint ||
      isGap ||
      isOfArtery ||
      saysOfArtery ||
      isOtherSide ||
      isLigament ||
      isSwollen ||
      isGroup ||
      isTunnel;
    if (
      goesOn &&
      (isOfIt ||
        (!isNamed &&
          ((isOfLastFinding(text, facts) && !DISC_FINDING.test(facts)) ||
            (MORE_OF_IT.test(text) && !placesIn(text).some(isOrgan)))))
    )
      return previous;

    const isOfSpine = isSpine && factLevels(facts).length > 0;
    if (others >= 0 && !isOfSpine && organs.isNamed(text)) return others;

    const nodes = index('Лимфатические узлы');
    if (goesOn && nodes >= 0 && BARE_NODES.test(facts) && HOLLOW.test(sections[previous]!.t)) return nodes;

    const swelling = SWELLING.exec(facts)?.[1];
    const inBone = previous === bones || /мозг|хрящ|полость/i.test(sections[previous]?.t ?? '');
    if (swelling && bones >= 0 && softTissue >= 0 && goesOn && !(inBone && swelling === 'отек')) return softTissue;

    const ofJoint = previous === bones || /сустав|хрящ/i.test(sections[previous]?.t ?? '');
    if (ofJoint && softTissue >= 0 && goesOn && BESIDE_JOINT.test(facts) && !placesIn(text).some(isOrgan))
      return softTissue;

    const ofLimb = limbSection(facts, index, sections[previous]?.t);
    if (ofLimb >= 0) return ofLimb;

    const ofRoot = sectionOfRoot(facts, previous);
    if (ofRoot >= 0) return ofRoot;
    if (/тарлов|периневральн/.test(facts)) {
      const isSacral = factLevels(facts).every((level) => level.startsWith('s'));
      const canal = index(isSacral ? 'Крестцовый канал' : 'Позвоночный канал');
      if (canal >= 0) return canal;
    }
    const marrow = index('Костный мозг');
    if (marrow >= 0 && !goesOn && heading < 0 && /^(?:[а-я]+ый )?отек(?: с(?:прав|лев)а)?$/.test(facts)) return marrow;
    // «Метастазы L1, L3 и крестца»
    const ofBodies = OF_BODIES.test(facts) ? factLevels(facts) : [];
    if (isSpine && ofBodies.some(isVertebra)) return index(VERTEBRAL_BODIES);
    if (isSpine && ofBodies.length > 0 && ofBodies.every((level) => /^s\d$/.test(level))) return index(SACRUM);
    // «Очагов нет» after a sinus, and not of it.
    if (
      heading < 0 &&
      index(BRAIN) >= 0 &&
      LESION.test(facts) &&
      !/вертебр|вбб/.test(facts) &&
      placesIn(text).length === 0
    )
      return index(BRAIN);

    const ranking = rank(text.replace(TORN_FROM, '$1'), previous, heading);
    const fitOf = (at: number) => ranking.find(({ to }) => to === at);
    const [best, next] = ranking;
    const ofLevel = sectionOfLevel(text, ranking, heading >= 0 ? heading : previous);
    if (ofLevel >= 0) return ofLevel;
    const isFree = claimsIn(text).some(({ named, denied }) =>
      FREE.some((trait) => named.has(trait) || denied.has(trait)),
    );
    // «Медиальный мениск: дегенерация», and then «гемартроз»
    const leavesHeading = isFree && best !== undefined && deniesFinding(best.to, text) && !deniesFinding(heading, text);
    if (heading >= 0 && !leavesHeading) {
      const named = fitOf(heading)?.named ?? 0;
      // «УЗИ почек» is advice, «почки увеличены» is not.
      const isAdvice = sections[heading]!.k === 'rec' && claimsIn(text).length === 0;
      if (!best || isAdvice || best.named < Math.max(LEADS_AWAY, 2 * named)) return heading;
    }
    const places = placesIn(text);
    const namesTissue = places.length > 0 && !places.some(isOrgan);
    if (goesOn && OF_IT.test(facts) && (namesTissue || (best?.named ?? 0) < LEADS_AWAY)) return previous;
    const namesNothing = !words.namesStructure(text);
    const isAsGood = (fitOf(previous)?.score ?? 0) >= (best?.score ?? 1) / 2;
    const fitsPrevious =
      goesOn && (isAsGood || (namesNothing && (previous === others || words.mayHold(text, previous))));
    // A stone is the same organ's as what was said before; free fluid is not.
    const isOfOrgan = !isFree && places.length === 0 && placesIn(sections[previous]?.t ?? '').some(isOrgan);
    const isMissedAtBest =
      best !== undefined && !isOfOrgan && deniesFinding(best.to, text) && !deniesFinding(previous, text);
    if (!best || best.score < ENOUGH) {
      if (goesOn && isMissedAtBest) return best.to;
      const isOwned = best !== undefined && best.score >= AHEAD * (next?.score ?? 0);
      const isDetail =
        namesNothing ||
        (!best && SIZE_OF_SOMETHING.test(facts)) ||
        (!best && !statesFinding(text) && claimsIn(text).length > 0);
      if (fitsPrevious || (goesOn && isDetail && !isOwned)) return previous;
      // «Очаговых изменений не выявлено» is true of each section that says so; a finding has to name its own.
      return best && (!statesFinding(text) || (namesNothing && isOwned))
        ? best.to
        : generalSection(text, goesOn ? previous : -1, best);
    }
    // «Отит» after the sulci
    const isOfOther = places.some(isOrgan) && best.named >= HINTED && (fitOf(previous)?.named ?? 0) < HINTED;
    if (fitsPrevious && !isOfOther && !isMissedAtBest && best.named < NAMED && (best.score < KNOWN_WHOLE || isAsGood))
      return previous;
    const saysHow = claimsIn(text).some(({ general, denied }) => general || denied.size > 0);
    const isList = saysHow && !statesFinding(text) && places.filter(isOrgan).length > 1;
    if (!isList && best.score >= AHEAD * (next?.score ?? 0)) return best.to;
    const equal = ranking.filter(({ score, named }) => best.score < AHEAD * score || (isList && named >= NAMED));
    // «Кавернозная ангиома моста»: where it lies tells more than where such a thing often is.
    const told = equal.filter(({ named }) => named >= NAMED);
    const isTold = told.length === 1 && equal.every((fit) => fit === told[0] || fit.named < HINTED);
    if (isTold && (deniesFinding(told[0]!.to, text) || !deniesFinding(best.to, text))) return told[0]!.to;
    const begun = equal.find(({ to }) =>
      fields.some(({ stems, at, isFinding }) => at === to && !isFinding && field(text).startsWith(stems)),
    );
    if (begun) return begun.to;
    if (!isOfOther && equal.some(({ to }) => to === previous)) return previous;
    // «Аневризма внутренней сонной артерии» belongs to «Аневризмы и мальформации».
    if (equal.every(({ to }) => deniesFinding(to, text) === (to === best.to))) return best.to;
    // «Селезёнка и почки не увеличены» stands with the organ that it names first.
    const [first = best] = equal.filter((fit) => fit.first >= 0).sort((a, b) => a.first - b.first);
    return first.to;
  }

  /** A finding stands where it lies, not where it reaches to. */
  function mainPart(text: string): string {
    const main = text.split(REACHES_TO, 1)[0]!;
    if (main === text) return text;
    const [best, next] = words.fits(main);
    const isPlaced = best !== undefined && best.score >= 1 && best.score >= AHEAD * (next?.score ?? 0);
    const namesOrgan = words.namesStructure(main) || placesIn(main).some(isOrgan);
    if (statesFinding(main) && namesOrgan) return main;
    // «Аденома прилежит к хиазме» goes on about a known one, «аденома 16 мм с распространением …» tells of it.
    return isPlaced && (!statesFinding(main) || main.trim().includes(' ')) ? main : text;
  }

  return {
    index,
    candidates,
    sectionOf(text, previous, heading) {
      const main = mainPart(text.replace(EJECTION, 'фракция выброса'));
      const to = sectionOf(main, previous, heading);
      const lungs = index('Лёгкие');
      if (sections[lungs]?.t === 'Лёгкие' && (heading ?? -1) < 0 && isOfLung(main, sections[to]?.t)) return lungs;
      // «Выпот с обеих сторон» doesn't go on about the left joint.
      return to < 0 || sectionAgrees(sections[to]!.t, text) ? to : sectionOf(main);
    },
  };
}
