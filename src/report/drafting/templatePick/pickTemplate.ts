// no-i18n-file: spoken Russian
/** Tells from a dictation which template it belongs to. */
import type { ReportTemplate } from '../../../base/records/report.ts';
import { allMatches, distinct, dPlain } from '../../language/forms.ts';
import { editDistance } from '../../language/nearWords.ts';
import { dNum } from '../../language/numbers.ts';
import { gluedPairs } from '../pieces/words.ts';
import { REGIONS, type RegionRow } from './regionTable.ts';

const FILLERS =
  '(?:(?:так|ну|значит|итак|это|описываю|делаем|смотрим|протокол|описание|(?:мульти|би)параметрическая) )*';
/** «МРТ гипофиза», «исследование органов таза»; not «гипофиз не увеличен». */
const NAMES_THE_STUDY = new RegExp(`^${FILLERS}(?:мрт?|мрхпг|магнитно|исследовани[ея])(?= )`);

/** What may stand between «МРТ» and the region. «МРТ картина миомы матки» is a finding. */
const STUDY_WORD = new RegExp(
  `^(?:${[
    'мр[а-я]*|магнитно|резонансн|томограф|ангиограф|миелограф|исследован|параметр|мультипараметр',
    'бесконтрастн|контраст|внутривенн|усилен|нативн|орган|област|отдел|сустав|сочленен|позвоночник|полост|мягк|ткан',
    'сосуд|артери|вен|кост|мышц|желез|структур|зон|лев|прав|об[ео]их$|[а-я]$|на$|со$|без$|всего$|[0-9]',
  ].join('|')})`,
);

const OF_THE_OTHER_SEX: Record<string, RegExp> = { Женский: /мужск|предстательн/, Мужской: /женск/ };

const near = (heard: string, stem: string): boolean => editDistance(heard, stem) <= stem.length / 4;

const wholeNames = ({ names }: RegionRow, flags = ''): RegExp => new RegExp(`(?:${names.source})[а-я]*`, flags);

const cueCount = (text: string, { cues }: RegionRow): number =>
  Math.min(4, distinct((cues ? allMatches(text, cues) : []).map((cue) => cue.slice(0, 6))).length);

/** The regions that the dictation's first words name as what was examined, in the order said. */
function examined(said: string, rows: RegionRow[]): RegionRow[] {
  const text = dPlain(said);
  const opening = dPlain(said.split(/[.;!?\n]/).find((sentence) => dPlain(sentence)) ?? '');
  const study = NAMES_THE_STUDY.exec(opening);
  if (!study) return [];

  /** Without the fillers and the regions that it names. */
  const unexplained = (words: string) =>
    rows
      .reduce((rest, row) => rest.replace(wholeNames(row, 'g'), ' '), words.slice(study[0].length))
      .split(' ')
      .filter((word) => word && !STUDY_WORD.test(word));
  const named = rows.flatMap((row) => {
    const at = opening.search(row.names);
    return at >= 0 && unexplained(opening.slice(0, at)).length === 0 ? [{ row, at }] : [];
  });
  if (named.length > 0)
    return named
      .sort(
        (a, b) =>
          a.at - b.at ||
          Number(Boolean(b.row.method)) - Number(Boolean(a.row.method)) ||
          cueCount(text, b.row) - cueCount(text, a.row),
      )
      .map(({ row }) => row);

  const words = opening.slice(study[0].length).trim().split(' ');
  const first = words.findIndex((word) => !STUDY_WORD.test(word));
  const heard = [words[first] ?? '', ...gluedPairs(words.slice(first, first + 2))].filter(({ length }) => length >= 7);
  return rows.filter(({ stems }) =>
    stems.some((stem) => heard.some((word) => near(word.slice(0, stem.length + 1), stem))),
  );
}

/** The region that the findings speak of; none when two have as much for them. */
function described(said: string, rows: RegionRow[]): RegionRow | undefined {
  const text = dPlain(dNum(said));
  const ranking = rows
    .map((row) => ({ row, score: (row.names.test(text) ? 1.5 : 0) + cueCount(text, row) }))
    .sort((a, b) => b.score - a.score);
  const [best, second] = ranking;
  return best && best.score >= 2 && best.score > (second?.score ?? 0) ? best.row : undefined;
}

/** The region that a built-in template is a variant of. */
const regionOf = ({ id, group, name }: ReportTemplate): RegionRow | undefined =>
  REGIONS.find((row) => row.id === id) ??
  REGIONS.find((row) => id.startsWith(row.id)) ??
  examined(`МРТ ${['Суставы', 'Позвоночник'].includes(group) ? '' : group} ${name}`, REGIONS)[0];

/**
 * The template to switch to; null when the current one stays. Its region came from the study or from the doctor, so only
 * words that name another study outweigh it: findings of a neighbouring region are said in every report. `isBeyond`: no
 * template describes all that the study is known to show, so neither its findings nor a list of its regions tell one.
 */
export function PickTemplate(
  said: string,
  templates: ReportTemplate[],
  currentId = '',
  sex = '',
  isBeyond = false,
): ReportTemplate | null {
  const text = dPlain(said);
  const rows = REGIONS.filter(
    ({ id, method }) => !OF_THE_OTHER_SEX[sex]?.test(id) && (!method || method.test(text) || id === currentId),
  );
  const current = templates.find(({ id }) => id === currentId);
  if (current?.user) return null;
  const named = examined(said, rows);
  const isOpen = !current || current.group === 'Любая область';
  const own = isOpen ? undefined : regionOf(current);
  if (own && named.includes(own) && !(named[0]!.method && named[0] !== own)) return null;
  if (isBeyond && named.length !== 1) return null;
  const picked = named[0] ?? (isOpen ? described(said, rows) : undefined);
  return (picked && picked !== own && templates.find(({ id }) => id === picked.id)) || null;
}
