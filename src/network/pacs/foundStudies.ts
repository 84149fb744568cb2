/** The list that the answers of a search make, and what is said of it and of each study. */
import type { PacsRetrieveResult, PacsStudy } from '../../base/records/network.ts';
import type { StudyListEntry } from '../../base/records/studies.ts';
import { PatientSearch } from '../../database/search/patientSearch.ts';
import { isToldOtherwise } from '../../dicom/recognising/toldOtherwise.ts';
import { quoted } from '../../i18n/language.ts';
import type { Remark } from '../shared/parts.ts';
import { hasFailed, type SearchOutcome, type SearchPlan } from './searchPasses.ts';

export interface FoundStudy extends PacsStudy {
  /** The first node that listed it. */
  node: string;
  /** Every node that did. */
  also: string[];
}

/**
 * `dir` multiplies the comparison: 1 is ascending, -1 descending.
 */
export interface Sort {
  key: 'time' | 'patient' | 'patientId' | 'desc';
  dir: 1 | -1;
}

export const NEWEST_FIRST: Sort = { key: 'time', dir: -1 };

/**
 * Falsy parts drop out, so callers can write `count && text`: a 0 leaves neither a digit nor a
 * stray separator.
 */
const joined = (...parts: (string | false | 0 | undefined)[]) => parts.filter(Boolean).join(' · ');

/**
 * Merges the answers into one entry per study UID, in the order in which they first appear. If
 * nodes A and B both list a study, A's data stand, `node` is A and `also` is [A, B].
 */
export function foundStudies({ answers }: SearchOutcome, { patient }: SearchPlan): FoundStudy[] {
  const found = new Map<string, FoundStudy>();
  for (const { node, studies } of answers)
    for (const study of studies) {
      // Without a UID there is nothing to merge by. The patient is matched here again, because a
      // PACS may not support every field of the query and then answers too widely.
      if (!study.studyUid || (patient && !PatientSearch.matches(patient, study))) continue;
      const known = found.get(study.studyUid);
      if (!known) found.set(study.studyUid, { ...study, node, also: [node] });
      else if (!known.also.includes(node)) known.also.push(node);
    }
  return [...found.values()];
}

/**
 * Chooses one remark from the most serious case down: nothing but failure, then a patient search
 * that may have missed something, then the count with any reservations behind it.
 */
export function searchRemark(
  { answers, note }: SearchOutcome,
  { patient, nodeIds }: SearchPlan,
  count: number,
  nameOf: (nodeId: string) => string,
): Remark {
  const error = answers.find((answer) => answer.error)?.error;
  const isEveryNode = nodeIds.length > 1;
  // With several nodes asked, one failure is not the whole story: the bare error is shown only
  // when nothing was found and every node failed.
  if (error && !count && (!isEveryNode || answers.every(hasFailed))) return { text: error, tone: 'error' };
  if (error && patient) return { text: joined('Неполный ответ PACS', error), tone: 'error' };
  // Names are gathered in a set, so two nodes of the same name are listed once. For a search of
  // one node the set stays empty.
  const silent = new Set(isEveryNode ? answers.filter(hasFailed).map(({ node }) => nameOf(node)) : []);
  const text = joined(
    count ? `Найдено исследований: ${count}` : 'Ничего не найдено',
    silent.size && `Не ответил: ${[...silent].join(', ')}`,
    answers.some(({ cut }) => cut) && 'PACS прислал слишком длинный список: показано его начало. Уточните поиск.',
    note,
    patient && answers.some(({ limited }) => limited) && 'PACS не поддерживает часть полей запроса.',
  );
  return { text, tone: '' };
}

/**
 * Numeric collation puts "Series 2" before "Series 10".
 */
const { compare } = new Intl.Collator('ru', { numeric: true });

export function sorted(studies: readonly FoundStudy[], { key, dir }: Sort): FoundStudy[] {
  // A time may come without seconds: '0930' becomes '093000'. Date and time are compared as one
  // number, and a shorter one would sort before every full one, whatever its day.
  const textOf = (study: FoundStudy) =>
    key === 'time' ? study.date + study.time.padEnd(6, '0') : study[key].toLowerCase();
  // Sorting a copy leaves the caller's list as it is; equal entries keep their order in both
  // directions.
  return studies.toSorted((a, b) => dir * compare(textOf(a), textOf(b)));
}

/**
 * The comparison reads `patientName`, which a PACS study calls `patient`.
 */
const toldOf = (study: PacsStudy) => ({ ...study, patientName: study.patient });

/** Whether the PACS has corrected the study since it told `before`. */
export const isCorrectedSince = (before: PacsStudy, now: PacsStudy): boolean =>
  isToldOtherwise(toldOf(before), toldOf(now));

/** How the database's copy of a found study stands. */
export function copyRemark(found: PacsStudy, copy: StudyListEntry): Remark & { isWhole: boolean } {
  // Differing patient or study data are settled first: such a copy is never called whole, however
  // many images it has.
  const { images } = found;
  const { count, transfer, partialFiles, patientName, patientId, desc } = copy;
  if (isToldOtherwise(toldOf(found), copy)) {
    const text = `В базе с другими данными: ${quoted([patientName, patientId, desc].filter(Boolean).join(' · '))}`;
    return { isWhole: false, text, tone: 'warning' };
  }
  // A transfer matters only while it came short. With 120 files in the copy and 90 of 100 images
  // received, `have` is 90, not 120.
  const cameShort = transfer && transfer.got < transfer.expected ? transfer : undefined;
  // The copy's count includes saved maps, which make up for no missing image.
  const have = Math.min(count, cameShort?.got ?? count);
  // The PACS's own number goes first, then what the short transfer expected. With neither, only
  // `partialFiles` decides whether the copy is whole.
  const total = images || cameShort?.expected;
  const isWhole = total ? have >= total : !partialFiles;
  if (isWhole) return { isWhole, text: 'В базе', tone: 'good' };
  const text = total ? `В базе не полностью: ${have} из ${total} изобр.` : 'Часть файлов недоступна';
  return { isWhole, text, tone: 'warning' };
}

export function retrievedRemark(result: PacsRetrieveResult): Remark {
  const { files = 0, expected = 0, failed, lost, missingSeries = [] } = result;
  if (result.protectedStudy) return { text: 'Открыта сохранённая копия с отметками', tone: 'good' };
  // The total is named only when it exceeds what came, so an unknown `expected`, taken as 0, gives
  // the plain count.
  const text = joined(
    expected > files ? `Загружено: ${files} из ${expected} изобр.` : `Загружено: ${files} изобр.`,
    failed && `не пришло: ${failed}`,
    lost && `не удалось сохранить: ${lost}`,
    missingSeries.length && `не пришли серии: ${missingSeries.join(', ')}`,
  );
  return { text, tone: failed || lost || missingSeries.length ? 'error' : 'good' };
}
