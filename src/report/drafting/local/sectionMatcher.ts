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
import { isSegmentTitle, segmentLevel, segmentSection } from '../../language/segments.ts';
import {
  indexByName,
  isNamedByHeading,
  isNameless,
  OTHERS,
  SACRUM,
  sectionAgrees,
  sectionRouter,
  VERTEBRAL_BODIES,
} from '../sections.ts';
import { chestTitles, isOfLung } from './chestSections.ts';
import { type Cues, pairKeys, stemsOf } from './cues.ts';
import { AT_IT, goesOnAboutLast } from './goesOn.ts';
import { heartSection } from './heartSections.ts';
import { limbSection } from './limbSections.ts';
import { NEVER_GUESSED, OPERATED, OPERATION, openedTitle, PAST } from './openings.ts';
import { otherOrgans } from './otherOrgans.ts';
import { type Fit, sectionWords } from './sectionWords.ts';
import {
  DESCRIBED_BY_SEGMENT,
  DISC_FINDING,
  isVertebra,
  OF_BODIES,
  spineTitles,
  staysWithin,
  withoutOwnRoots,
} from './spineSections.ts';
import type { Vocabulary } from './vocabulary.ts';

/** `previous` and `heading` are −1 for none. */
interface Phrase {
  text: string;
  /** Its text with numbers and levels written alike. */
  facts: string;
  /** The section that was spoken of last. */
  previous: number;
  heading: number;
  /** The phrase may go on about the previous section. */
  goesOn: boolean;
}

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

const GENERAL_NAME = /^(?:описание|сегмент|методика|показания|сравнение|заключение|рекомендации)/;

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
/** «Он выходит на нижнюю поверхность», «волокна её отёчны» */
const OF_IT = /^(?:он|она|оно|они) |(?:^| )(?:ее|его|их)(?![а-я])/;
const EJECTION = /(?<![а-яё])фв(?![а-яё]| (?:лж|пж|лев|прав))/gi;
/** What lies in a cavity, and in no organ. */
const FREE = ['fluid', 'gas'];
/** «Отрыв связки от лодыжки», «разрыв губы с переходом на бицепс»: of what is torn. */
const TORN_FROM = /((?:от|раз)рыв[а-я]* [а-яё -]+?) (?:от|с (?:переходом|распространением) на) [а-яё -]+/i;
/** Of no bone: «гематома 40 мм», «абсцесс», and «отёк» after a torn tendon. */
const SWELLING =
  /^(?:(?:умеренн|выраженн|незначительн|небольш|обширн|подкожн)[а-я]+ )?(отек|гематома|абсцесс|язва)(?: (?:до |около )?\d.*)?$/;
/** After an arthrosis it lies beside the joint, and after a torn ligament maybe in it. */
const BESIDE_JOINT = /^(?:[а-я]+(?:ый|ая|ое) )?(?:ганглион|ганглий|ганглиев[а-я]+ киста|липома|серома)(?![а-я])/;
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
  /^(?:признак[а-я]* )?(?:атрофи|сосудист[а-я]+ изменени|(?:[а-я]+ )?(?:очаг|[а-я]*энцефалопат|микро(?:кровоизл|геморр)|пневмоцефал|ишеми|инфаркт|инсульт|(?:нарушени[ея]|недостаточность) мозгового кров))/;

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

const field = (text: string): string => ` ${stemsOf(text).join(' ')} `;

const OF_BONES =
  /травматическ[а-я]* изменени|^(?:(?:признаков|линий|свежих|компрессионных|патологических|острых) )*перелом[а-я]* (?:нет|не )/;

export function sectionMatcher(
  sections: (SectionHeading & { x?: string })[],
  cues: Cues,
  known: Vocabulary,
): SectionMatcher {
  const names = indexByName(sections.map(({ t, aliases = [] }) => [t, ...aliases].map((name) => low(name).trim())));
  const index = (name: string) => names.get(low(name)) ?? -1;
  const titleOf = (at: number) => sections[at]?.t ?? '';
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
    const opened = openedTitle(facts);
    if (opened) return [index(opened)].filter((at) => at >= 0);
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

  /** What tells of the study, its reason or an earlier one, and not of what is seen. */
  function sectionOfFrame({ text, facts, previous, heading, goesOn }: Phrase): number | undefined {
    const opened = openedTitle(facts);
    if (opened && !comparesFinding(text, opened)) return index(opened);
    if (PAST.test(text))
      return OPERATION.test(facts) ? sectionOf(text.replace(PAST, ''), previous, heading) : index('Показания');
    if (/^рекоменд/.test(facts)) return sections.findIndex(({ k }) => k === 'rec');
    if (goesOn && /^ранее (?:до |около )?(?:\d|был|отмеч|перен)/.test(facts)) return previous;
    const operation = text.replace(OPERATED, '');
    if (operation !== text && OPERATION.test(low(operation))) return sectionOf(operation, previous, heading);
    return NEVER_GUESSED.test(facts) ? heading : undefined;
  }

  /** What answers the question that such a study is made for. */
  function answeredSection({ text, facts, previous }: Phrase): number | undefined {
    const brain = index(BRAIN);
    if (brain >= 0 && NO_CHANGE_OF_A_KIND.test(facts)) return brain;
    // The prostate is examined for one.
    if (index('Переходная зона') >= 0 && NO_CANCER.test(facts)) return index('Предстательная железа');
    // «Без травматических изменений» answers why the study was made.
    const ofBones = isSpine ? index(VERTEBRAL_BODIES) : bones;
    if (ofBones >= 0 && brain < 0 && OF_BONES.test(facts) && !placesIn(text).some(isOrgan)) return ofBones;
    return previous < 0 && saysAllNormal(text) ? -1 : undefined;
  }

  /** What has its place in this template by its name alone. */
  function sectionOfTemplate({ text, facts, previous, heading }: Phrase): number | undefined {
    const ofRegion = sectionOfRegion(text, previous);
    if (ofRegion >= 0) return ofRegion;
    const tracts = index('Свищевые ходы');
    if (tracts >= 0 && /^(?:[а-я-]+ ){0,2}свищ/.test(facts)) return tracts;
    if (tracts >= 0 && /^(?:[а-я-]+ )?абсцесс(?!.*(?:свищ|ход))/.test(facts)) return index('Клетчаточные пространства');
    // «Аденома прорастает в клиновидную пазуху»
    if (heading < 0 && sections[main]?.t === 'Гипофиз' && ADENOMA.test(facts)) return main;
    const brain = index(BRAIN);
    if (brain < 0) return undefined;
    // «Очаги перивентрикулярно и инфратенториально» are told of once, with the hemispheres.
    if (placesIn(text).includes('brain/lobes') && /(?:инфра|суб)тенториальн/.test(facts)) return brain;
    const before = placesIn(titleOf(previous));
    const isOfBrain = OF_BRAIN.some(
      ([what, after]) => what.test(facts) && after.some((place) => before.includes(place)),
    );
    return heading < 0 && isOfBrain && !placesIn(text).some(isOrgan) ? brain : undefined;
  }

  /** «Отёк» after a torn tendon, «ганглион» after an arthrosis */
  function liesInSoftTissue({ text, facts, previous }: Phrase): boolean {
    const title = titleOf(previous);
    const swelling = SWELLING.exec(facts)?.[1];
    const inBone = previous === bones || /мозг|хрящ|полость/i.test(title);
    if (swelling && bones >= 0 && !(inBone && swelling === 'отек')) return true;
    const ofJoint = previous === bones || /сустав|хрящ/i.test(title);
    return ofJoint && BESIDE_JOINT.test(facts) && !placesIn(text).some(isOrgan);
  }

  /** «Киста Тарлова S2», «метастазы L1, L3 и крестца» */
  function sectionOfVertebrae(facts: string): number {
    const levels = factLevels(facts);
    const isSacral = levels.every((level) => level.startsWith('s'));
    if (/тарлов|периневральн/.test(facts)) {
      const canal = index(isSacral ? 'Крестцовый канал' : 'Позвоночный канал');
      if (canal >= 0) return canal;
    }
    if (!isSpine || !OF_BODIES.test(facts)) return -1;
    if (levels.some(isVertebra)) return index(VERTEBRAL_BODIES);
    return levels.length > 0 && levels.every((level) => /^s\d$/.test(level)) ? index(SACRUM) : -1;
  }

  /** What a thing of this kind stands under, whatever else its words may mean. */
  function sectionOfKind(phrase: Phrase): number | undefined {
    const { text, facts, previous, heading, goesOn } = phrase;
    const isOfSpine = isSpine && factLevels(facts).length > 0;
    if (others >= 0 && !isOfSpine && organs.isNamed(text)) return others;
    const nodes = index('Лимфатические узлы');
    if (goesOn && nodes >= 0 && BARE_NODES.test(facts) && HOLLOW.test(titleOf(previous))) return nodes;
    if (goesOn && softTissue >= 0 && liesInSoftTissue(phrase)) return softTissue;
    const ofLimb = limbSection(facts, index, sections[previous]?.t);
    if (ofLimb >= 0) return ofLimb;
    const ofRoot = sectionOfRoot(facts, previous);
    if (ofRoot >= 0) return ofRoot;
    const ofVertebrae = sectionOfVertebrae(facts);
    if (ofVertebrae >= 0) return ofVertebrae;
    if (heading >= 0) return undefined;
    const marrow = index('Костный мозг');
    if (marrow >= 0 && !goesOn && /^(?:[а-я]+ый )?отек(?: с(?:прав|лев)а)?$/.test(facts)) return marrow;
    // «Очагов нет» after a sinus, and not of it.
    const isLesion = LESION.test(facts) && !/вертебр|вбб/.test(facts) && placesIn(text).length === 0;
    return isLesion && index(BRAIN) >= 0 ? index(BRAIN) : undefined;
  }

  const liesInCavity = (text: string): boolean =>
    claimsIn(text).some(({ named, denied }) => FREE.some((trait) => named.has(trait) || denied.has(trait)));

  function staysUnderHeading({ text, heading }: Phrase, ranking: Fit[]): boolean {
    const [best] = ranking;
    // «Медиальный мениск: дегенерация», and then «гемартроз»
    const leaves =
      best !== undefined && liesInCavity(text) && deniesFinding(best.to, text) && !deniesFinding(heading, text);
    if (heading < 0 || leaves) return false;
    const named = ranking.find(({ to }) => to === heading)?.named ?? 0;
    // «УЗИ почек» is advice, «почки увеличены» is not.
    const isAdvice = sections[heading]!.k === 'rec' && claimsIn(text).length === 0;
    return !best || isAdvice || best.named < Math.max(LEADS_AWAY, 2 * named);
  }

  /** How a phrase goes with the section that was spoken of last, beside the `best` one. */
  function fitWithPrevious({ text, previous, goesOn }: Phrase, ranking: Fit[]) {
    const [best] = ranking;
    const fit = ranking.find(({ to }) => to === previous);
    const isAsGood = (fit?.score ?? 0) >= (best?.score ?? 1) / 2;
    const mayHold = () => !words.namesStructure(text) && (previous === others || words.mayHold(text, previous));
    // A stone is the same organ's as what was said before; free fluid is not.
    const isOfOrgan = !liesInCavity(text) && placesIn(text).length === 0 && placesIn(titleOf(previous)).some(isOrgan);
    const isMissedAtBest =
      best !== undefined && !isOfOrgan && deniesFinding(best.to, text) && !deniesFinding(previous, text);
    return { fits: goesOn && (isAsGood || mayHold()), isAsGood, isMissedAtBest, named: fit?.named ?? 0 };
  }

  /** Of a phrase whose words fit no section well. */
  function vagueSection(phrase: Phrase, ranking: Fit[]): number {
    const { text, facts, previous, goesOn } = phrase;
    const [best, next] = ranking;
    const { fits, isMissedAtBest } = fitWithPrevious(phrase, ranking);
    if (goesOn && best && isMissedAtBest) return best.to;
    const namesNothing = !words.namesStructure(text);
    const isOwned = best !== undefined && best.score >= AHEAD * (next?.score ?? 0);
    const isDetail =
      namesNothing || (!best && (SIZE_OF_SOMETHING.test(facts) || (!statesFinding(text) && claimsIn(text).length > 0)));
    if (fits || (goesOn && isDetail && !isOwned)) return previous;
    // «Очаговых изменений не выявлено» is true of each section that says so; a finding has to name its own.
    return best && (!statesFinding(text) || (namesNothing && isOwned))
      ? best.to
      : generalSection(text, goesOn ? previous : -1, best);
  }

  /** Of sections that fit about as well as the `best`. */
  function oneOfEqual(text: string, equal: Fit[], best: Fit, previous: number): number {
    // «Кавернозная ангиома моста»: where it lies tells more than where such a thing often is.
    const told = equal.filter(({ named }) => named >= NAMED);
    const isTold = told.length === 1 && equal.every((fit) => fit === told[0] || fit.named < HINTED);
    if (isTold && (deniesFinding(told[0]!.to, text) || !deniesFinding(best.to, text))) return told[0]!.to;
    const begun = equal.find(({ to }) =>
      fields.some(({ stems, at, isFinding }) => at === to && !isFinding && field(text).startsWith(stems)),
    );
    if (begun) return begun.to;
    if (equal.some(({ to }) => to === previous)) return previous;
    // «Аневризма внутренней сонной артерии» belongs to «Аневризмы и мальформации».
    if (equal.every(({ to }) => deniesFinding(to, text) === (to === best.to))) return best.to;
    // «Селезёнка и почки не увеличены» stands with the organ that it names first.
    const [first = best] = equal.filter((fit) => fit.first >= 0).sort((a, b) => a.first - b.first);
    return first.to;
  }

  function bestSection(phrase: Phrase, ranking: Fit[], best: Fit): number {
    const { text, previous } = phrase;
    const places = placesIn(text).filter(isOrgan);
    const { fits, isAsGood, isMissedAtBest, named } = fitWithPrevious(phrase, ranking);
    // «Отит» after the sulci
    const isOfOther = places.length > 0 && best.named >= HINTED && named < HINTED;
    const isClear = best.named >= NAMED || (best.score >= KNOWN_WHOLE && !isAsGood);
    if (fits && !isOfOther && !isMissedAtBest && !isClear) return previous;
    const saysHow = claimsIn(text).some(({ general, denied }) => general || denied.size > 0);
    const isList = saysHow && !statesFinding(text) && places.length > 1;
    if (!isList && best.score >= AHEAD * (ranking[1]?.score ?? 0)) return best.to;
    const equal = ranking.filter((fit) => best.score < AHEAD * fit.score || (isList && fit.named >= NAMED));
    return oneOfEqual(text, equal, best, isOfOther ? -1 : previous);
  }

  function sectionByWords(phrase: Phrase): number {
    const { text, facts, previous, heading, goesOn } = phrase;
    const ranking = rank(text.replace(TORN_FROM, '$1'), previous, heading);
    const [best] = ranking;
    const ofLevel = sectionOfLevel(text, ranking, heading >= 0 ? heading : previous);
    if (ofLevel >= 0) return ofLevel;
    if (staysUnderHeading(phrase, ranking)) return heading;
    const places = placesIn(text);
    const namesTissue = places.length > 0 && !places.some(isOrgan);
    if (goesOn && OF_IT.test(facts) && (namesTissue || (best?.named ?? 0) < LEADS_AWAY)) return previous;
    return best && best.score >= ENOUGH ? bestSection(phrase, ranking, best) : vagueSection(phrase, ranking);
  }

  const isOfPrevious = ({ text, facts, previous, goesOn }: Phrase): boolean =>
    goesOn &&
    goesOnAboutLast({
      text,
      facts,
      title: titleOf(previous),
      ready: sections[previous]!.x ?? '',
      hasFat,
      namesStructure: words.namesStructure,
      namesSection: () => namedSections(text).length > 0,
    });

  function sectionOf(text: string, previous = -1, heading = -1): number {
    const goesOn = previous >= 0 && !sections[previous]!.k && !isNamedByHeading(sections[previous]!.t);
    const phrase: Phrase = { text, facts: factText(text), previous, heading, goesOn };
    const framed = sectionOfFrame(phrase);
    if (framed !== undefined) return framed;
    if (described.length === 1) return described[0]!;
    const known = (heading < 0 ? answeredSection(phrase) : undefined) ?? sectionOfTemplate(phrase);
    if (known !== undefined) return known;
    return isOfPrevious(phrase) ? previous : (sectionOfKind(phrase) ?? sectionByWords(phrase));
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
