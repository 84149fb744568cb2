// no-i18n-file: spoken Russian
/** Tells from a dictation which template it belongs to. A region named at its very start weighs most. */
import type { ReportTemplate } from '../../../base/records/report.ts';
import { allMatches, distinct, dPlain } from '../../language/forms.ts';
import { editDistance } from '../../language/nearWords.ts';
import { gluedPairs } from '../pieces/words.ts';
import { MYELOGRAPHY, REGIONS, type RegionRow } from './regionTable.ts';

const NUMBER_WORDS = new Map([
  ...'один два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать'
    .split(' ')
    .map((word, i) => [word, i + 1] as const),
  ['первый', 1],
  ['второй', 2],
]);
const NAMES_THE_STUDY =
  /^(?:(?:так|ну|значит|итак) )*(?:мр|магнит|кт|исследован|описыва|описани|протокол|смотрим|делаем|это)/;

/** The least score of a region that the dictation names as what was examined. */
const NAMED_AS_STUDY = 8;

const near = (heard: string, stem: string): boolean => editDistance(heard, stem) <= stem.length / 4;

/** Every region with its score, the best first. */
function scores(said: string): { id: string; score: number }[] {
  const words = dPlain(said)
    .split(' ')
    .map((word) => String(NUMBER_WORDS.get(word) ?? word));
  const text = words.join(' ');
  const headWords = words.slice(0, 14);
  const head = headWords.join(' ');
  const pool = [...headWords, ...gluedPairs(headWords)].filter(({ length }) => length >= 7);
  const namesStudy = NAMES_THE_STUDY.test(head);

  function nameScore({ names, stems }: RegionRow): number {
    const at = head.search(names);
    if (at >= 0) return namesStudy || at < 25 ? 10 - at / 40 : 3;
    if (namesStudy && stems.some((stem) => pool.some((word) => near(word.slice(0, stem.length + 1), stem))))
      return NAMED_AS_STUDY;
    return names.test(text) ? 2 : 0;
  }

  function scoreOf(row: RegionRow): number {
    const cues = distinct((row.cues ? allMatches(text, row.cues) : []).map((cue) => cue.slice(0, 6)));
    const score = nameScore(row) + Math.min(4, cues.length);
    if (row.id !== MYELOGRAPHY) return score;
    // Lumbar levels alone must not bring in the ready text of a myelography that was not done.
    if (!text.includes('миелогр')) return 0;
    return score >= 5 ? score + 1 : score;
  }

  return REGIONS.map((row) => ({ id: row.id, score: scoreOf(row) })).sort((a, b) => b.score - a.score);
}

function isVariantOf({ id, group, name }: ReportTemplate, regionId: string): boolean {
  const spokenGroup = ['Суставы', 'Позвоночник'].includes(group) ? '' : group;
  return id.startsWith(regionId) || scores(`мрт ${spokenGroup} ${name}`)[0]!.id === regionId;
}

/** The template to switch to; null when no region is recognised or the current template fits. */
export function PickTemplate(said: string, templates: ReportTemplate[], currentId = ''): ReportTemplate | null {
  const ranking = scores(said);
  const best = ranking[0]!;
  const picked = templates.find(({ id }) => id === best.id);
  if (best.score < 2 || !picked) return null;
  const current = templates.find(({ id }) => id === currentId);
  if (!current) return picked;
  if (current.user || current === picked) return null;
  // The heart has no row of its own to outweigh the brain, whose ventricles its dictation seems to name.
  if (current.group === 'Сердце' && best.score < NAMED_AS_STUDY) return null;
  if (current.group === picked.group && best.id !== MYELOGRAPHY && isVariantOf(current, best.id)) return null;
  return (ranking.find(({ id }) => id === currentId)?.score ?? 0) >= best.score - 0.5 ? null : picked;
}
