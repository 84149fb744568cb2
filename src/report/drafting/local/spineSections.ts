// no-i18n-file: section titles and spoken Russian
/** What levels and words of the spine tell of a phrase's section. */
import { factLevels } from '../../language/factText.ts';
import { distinct } from '../../language/forms.ts';
import { POSTERIOR_ELEMENTS, VERTEBRAL_BODIES } from '../sections.ts';

const ROOT = /кореш(?:ка|ок|ку|ком)\s+[clst]\d\d?(?![\d-])/g;
export const OTHER_DISCS = /остальн|друг|вс[ехя]|множественн|диск(?:и|ов|ах)(?![а-я])/;
export const DISC_FINDING = /грыж(?!\S* шморл)|фиброзн\S* кольц|протрузи|экструзи|секвестр|выбухани|пролапс/;
/** A segment's description takes in its disc and its part of the canal. */
export const DESCRIBED_BY_SEGMENT = ['Межпозвонковые диски', 'Позвоночный канал'];
export const OF_BODIES = /метаста(?!.*спинн)|гемангиом|перелом(?!.*(?:отростк|дуг[аи]|зуб))/;
export const isVertebra = (level: string) => /^[ctl]\d+$/.test(level);

/** The titles of sections that a phrase may mean. */
export function spineTitles(facts: string, levels: string[]): string[] {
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

export const staysWithin = (pair: string, levels: readonly string[]) =>
  levels.every((level) => level === pair || pair.split('-').includes(level));

/** «грыжа L4-L5 с компрессией корешка L5» is about one segment: gives it without its roots, or null for several. */
export function withoutOwnRoots(facts: string, levels: string[]): string | null {
  const pair = levels.find((level) => level.includes('-'));
  if (!pair || !staysWithin(pair, levels)) return null;
  const rest = facts.replace(ROOT, ' ');
  return distinct(factLevels(rest)).length === 1 ? rest : null;
}
