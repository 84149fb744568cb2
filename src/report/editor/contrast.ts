// no-i18n-file: words of Russian reports and of study names
/** Whether a study was made with contrast in the veins: the doctor's words tell it, or else the files. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { low } from '../../base/wordEdges.ts';
import { seriesRole } from '../../dicom/recognising/seriesRole.ts';
import { isAdvice } from '../drafting/conclusion/advice.ts';
import { sentencesOf } from '../language/forms.ts';
import { isFinding } from '../placing/learned.ts';
import { wordsOf } from '../placing/words.ts';

/** «МРТ правого колена», and any other sentence that tells what was examined. */
export const NAMES_STUDY = /^[^а-яa-z]*(?:мр[тa]?|кт|мскт|магнитн|томограф|компьютерн|рентген|исследован|выполнен)/;

/** «Без накопления контраста» tells that it was given. */
const WITHOUT =
  /без (?:(?:внутривенн|болюсн|динамическ|введени|применени|использовани)[а-я]+ |в\/в ){0,2}(?:контраст|гадолини)|бесконтраст|нативн(?![а-я]* (?:фаз|сери|плотн|[тt]1))|контраст[а-я]*(?: [а-я]+)? не (?:вв|прим|пров|вып)|не (?:вводил|выполнял|проводил)[а-я]*(?: [а-я]+)? (?:контраст|гадолини)/g;
/**
 * «После контраста», «накапливает кольцом», «контрастирование железы однородное», «в венозную фазу»; one that was drunk is none
 * in the veins. «Контраст серого и белого вещества» and «фазовый контраст» are of the picture.
 */
const WITH = new RegExp(
  [
    '(?<![а-я-]|перорал[а-я]+ )(?:гадолини|контраст(?:ир|н(?!ост)))(?![а-я]* (?:per os|перорал))',
    '(?<![а-я])(?:со?|до|после|вв[ео]д[а-я]*)(?: (?!фазов|перорал)[а-я]+)? контраст(?:а|ом)?(?![а-я]| (?:per os|перорал))',
    '(?<![а-я-])контраст(?:а|ом)?(?: не)? (?:вв[ео]д|\\d)',
    '(?:[3-9]\\W?|(?:тр|четыр)[её]х-?|много)(?:phase|фаз)',
    '(?:артериальн|портальн|венозн|паренхим|отсроченн|экскреторн|выделительн|нефрографич|медуллярн|гепатобилиарн)[а-я]* фаз',
    // Fluid and iron gather without any.
    '(?<![а-я]|железо (?:не )?)(?:накапл|накоп[ил]|коп[ия][тщ])[а-я]*(?![а-я]| (?:железа|гемосидерин|жидк|жир|кальци|солей))',
  ].join('|'),
);
/** «Без усиления» tells of contrast only where the study is named: a signal may be enhanced too. */
const ENHANCED = /(?<!контрастн[а-я]+ )усилени(?=[а-я]*$)/;
/** «По сравнению с прошлым годом 4 новых очага, 2 из них накапливают контраст»: in this study. */
const NOW = /(?:накаплива[ею]т|коп[ия]т) контраст/;
/** «Рекомендована МРТ с контрастированием», «на КТ с контрастом от 12 мая» */
const OTHER_STUDY =
  /рекоменд|целесообраз|желательн|показан[ао]? |необходим|нуж(?:ен|н[аоы])(?![а-я])|уточнени|планов[а-я]+ порядк|через (?:\d|[а-я]+ (?:нед|мес|год))|сравн|ранее|прошл|предыдущ|от \d{1,2}(?:\.\d| [а-я]{3,} \d)/;

/** «Рекомендации МРТ мозга · МРТ шейного отдела с контрастом», «заключение рак · консультация онколога · КТ с контрастом» */
const isAdvised = (sentence: string, i: number, all: readonly string[]): boolean =>
  /рекоменд/.test(sentence) || (isAdvice(sentence) && all.slice(0, i).some((one) => /^заключени|рекоменд/.test(one)));

const OF_STUDY = /(?<![а-я])(?:мрт|(?:мс)?кт|томогр|выполн|не (?:вв|пр))|следован/;
const DENSITY = /плотн.*\d|\d ?(?:hu|ед)/;
/** «Узел без контраста 4 единицы» and «участок без контраста» tell of what was found, and not how the study was made. */
function saysWithout(clause: string): boolean {
  const at = clause.search(WITHOUT);
  const isOfFinding = !OF_STUDY.test(clause) && wordsOf(clause.slice(0, at)).some(isFinding);
  return at >= 0 && !isOfFinding && !DENSITY.test(clause);
}

/** Of a whole sentence that names the study, or of a remark. */
export function contrastSaid(texts: readonly string[]): 'with' | 'without' | '' {
  const text = texts
    .flatMap((one) =>
      sentencesOf(one)
        .map((sentence) => low(sentence).replace(/[.!?;]+$/, ''))
        .filter(
          (sentence, i, all) => (NOW.test(sentence) || !OTHER_STUDY.test(sentence)) && !isAdvised(sentence, i, all),
        ),
    )
    .map((sentence) => (NAMES_STUDY.test(sentence) ? sentence.replace(ENHANCED, 'контрастировани') : sentence))
    .join('\n');
  if (WITH.test(text.replace(WITHOUT, ''))) return 'with';
  return text.split(/,(?!\d)|\n/).some(saysWithout) ? 'without' : '';
}

/** Scanners also write that none was given. */
const NO_AGENT = /^\W*(?:no|none|nil|not|without|нет|без|nativ)(?![a-zа-я])/i;
const DRUNK = /oral|перорал/i;
const INTRAVENOUS = /(?<![a-z])i\.?v(?![a-z])|intraven|в\/в|внутрив/i;

function isGiven({ images: [first] }: SeriesRecord): boolean {
  const agent = first?.contrastAgent ?? '';
  return /[a-zа-я]{3}/i.test(agent) && !NO_AGENT.test(agent) && (!DRUNK.test(agent) || INTRAVENOUS.test(agent));
}

/** Empty where nothing tells. A study may be named by what was ordered, so its images tell first. */
export const contrast = (texts: readonly string[], { desc, series }: StudyRecord): 'with' | 'without' | '' =>
  contrastSaid(texts) ||
  (series.some((one) => isGiven(one) || seriesRole(one).c) ? 'with' : '') ||
  contrastSaid([desc]) ||
  (seriesRole({ desc }).c && !DRUNK.test(desc) ? 'with' : '');
