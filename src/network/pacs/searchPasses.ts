/** A search of PACS nodes that tries other spellings, and then other dates, before it gives up. */

import type { PacsFindResult, PacsQuery, PacsStudy } from '../../base/records/network.ts';
import { wordsOf } from '../../base/spelling.ts';
import { pacsNames } from '../../database/search/pacsNames.ts';
import { type PatientKey, PatientSearch } from '../../database/search/patientSearch.ts';
import { search } from '../../database/search/smartSearch.ts';
import { typedNames } from '../../database/search/typedLine.ts';

export const NO_ANSWER = 'Не удалось получить ответ от PACS';
const LEAST_LETTERS = 3;

export interface SearchPlan {
  nodeIds: string[];
  name: string;
  patientId: string;
  /** Null for any date. */
  dates: { dateFrom: string; dateTo: string } | null;
  modalities: string[];
  /** All studies of this patient are wanted, whatever the fields above say. */
  patient?: PatientKey;
}

type NodeAnswer = PacsFindResult & { node: string };

export interface SearchOutcome {
  answers: NodeAnswer[];
  /** How the studies were found, when not as they were asked for. */
  note: string;
}

export const hasFailed = ({ studies, error }: PacsFindResult): boolean => Boolean(error) && !studies.length;
const hasFound = (answers: NodeAnswer[]) => answers.some(({ studies }) => studies.length);

type NameQuery = Pick<PacsQuery, 'patientName' | 'nameLike'>;

/** What to ask for in turn while nothing is found. */
function namesInTurn(name: string): NameQuery[][] {
  const isLong = (name.match(/\p{L}/gu) ?? []).length >= LEAST_LETTERS;
  const wide = isLong ? pacsNames(name).map((nameLike) => ({ nameLike })) : [];
  // «Семёнов» is no other name than «Семенов», so neither hides the other; and an archive knows nobody as «Орлов О.П.».
  const hasMore = typedNames(name)[0].length < wordsOf(name).length;
  const together = hasMore || wide[0]?.nameLike.includes('*') ? wide.splice(0, 1) : [];
  return [[{ patientName: name }, ...together], ...wide.map((one) => [one])];
}

interface Pass {
  queries: PacsQuery[];
  /** Without the filters of the form. */
  isWidened?: boolean;
}

function passesOf({ name, patientId, dates, modalities, patient }: SearchPlan): Pass[] {
  if (patient) return [{ queries: [PatientSearch.query(patient)] }];
  const turns = namesInTurn(name);
  // One for each type: not every PACS understands a list of them.
  const filters = (modalities.length ? modalities : ['']).map((modality) => ({ patientId, ...dates, modality }));
  const isNarrowed = dates !== null || modalities.length > 0;
  const mayWiden = isNarrowed && (turns.length > 1 || patientId.trim() !== '');
  return [
    ...turns.map((names) => ({ queries: names.flatMap((one) => filters.map((filter) => ({ ...one, ...filter }))) })),
    ...(mayWiden ? turns : []).map((names) => ({
      queries: names.map((one) => ({ ...one, patientId })),
      isWidened: true,
    })),
  ];
}

/** Of studies that were asked for widely, those that the list of studies would find. */
function namedAs(name: string, studies: PacsStudy[]): PacsStudy[] {
  const names = studies.map(({ patient, birth }) => ({ patient, birth }));
  const found = new Set(search(name, names, false).list);
  return studies.filter((_, i) => found.has(names[i]!));
}

const surnameOf = ({ patient }: PacsStudy) => patient.split('^')[0]!;

function noteOf(answers: NodeAnswer[], { queries, isWidened }: Pass): string {
  if (isWidened) return 'За выбранный период и типы ничего нет. Показаны все даты и типы.';
  if (!queries.every(({ nameLike }) => nameLike)) return '';
  return `Найдено как «${surnameOf(answers.find(({ studies }) => studies.length)!.studies[0]!)}».`;
}

export async function runPasses(
  plan: SearchPlan,
  find: (nodeId: string, query: PacsQuery) => Promise<PacsFindResult | null>,
  isWanted: () => boolean,
): Promise<SearchOutcome> {
  async function ask(node: string, query: PacsQuery): Promise<NodeAnswer> {
    const answer = (await find(node, query).catch(() => null)) ?? { studies: [], error: NO_ANSWER };
    return { node, ...answer, studies: query.nameLike ? namedAs(plan.name, answer.studies) : answer.studies };
  }

  let asked = plan.nodeIds;
  let answers: NodeAnswer[] = [];
  let leftOut: NodeAnswer[] = [];
  for (const [i, pass] of passesOf(plan).entries()) {
    if (i && !isWanted()) break;
    const latest = await Promise.all(asked.flatMap((node) => pass.queries.map((query) => ask(node, query))));
    answers = [...latest, ...leftOut];
    if (hasFound(latest)) return { answers, note: noteOf(latest, pass) };
    if (i) continue;
    if (latest.every(hasFailed)) break;
    // Among several nodes, one that is down would delay every further pass.
    const down = asked.filter((node) => latest.every((answer) => answer.node !== node || hasFailed(answer)));
    leftOut = latest.filter(({ node }) => down.includes(node));
    asked = asked.filter((node) => !down.includes(node));
  }
  return { answers, note: '' };
}
