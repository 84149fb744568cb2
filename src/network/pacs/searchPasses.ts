/** A search of PACS nodes that tries other spellings, and then other dates, before it gives up. */
import type { PacsFindResult, PacsQuery } from '../../base/records/network.ts';
import { pacsNames } from '../../database/search/pacsNames.ts';
import { type PatientKey, PatientSearch } from '../../database/search/patientSearch.ts';

export const NO_ANSWER = 'Не удалось получить ответ от PACS';
const LEAST_LETTERS = 3;
const WIDENED_VARIANTS = 2;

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

/** One for each type: not every PACS understands a list of them. */
function filtered({ patientId, dates, modalities }: SearchPlan, patientName: string): PacsQuery[] {
  return (modalities.length ? modalities : ['']).map((modality) => ({ patientName, patientId, ...dates, modality }));
}

/** What to try, in turn, when nothing was found. */
function laterPasses(plan: SearchPlan): { queries: PacsQuery[]; note: string }[] {
  const { name, patientId, dates, modalities } = plan;
  const variants = (name.match(/\p{L}/gu) ?? []).length >= LEAST_LETTERS ? pacsNames(name).slice(1) : [];
  const isNarrowed = dates !== null || modalities.length > 0;
  const mayWiden = isNarrowed && (variants.length > 0 || patientId.trim() !== '');
  const widened = mayWiden ? [name, ...variants.slice(0, WIDENED_VARIANTS)] : [];
  return [
    ...variants.map((variant) => ({ queries: filtered(plan, variant), note: `Найдено как «${variant}».` })),
    ...widened.map((patientName) => ({
      queries: [{ patientName, patientId }],
      note: 'За выбранный период и типы ничего нет. Показаны все даты и типы.',
    })),
  ];
}

export async function runPasses(
  plan: SearchPlan,
  find: (nodeId: string, query: PacsQuery) => Promise<PacsFindResult | null>,
  isWanted: () => boolean,
): Promise<SearchOutcome> {
  async function ask(node: string, query: PacsQuery): Promise<NodeAnswer> {
    const answer = await find(node, query).catch(() => null);
    return { node, ...(answer ?? { studies: [], error: NO_ANSWER }) };
  }
  const pass = (nodeIds: string[], queries: PacsQuery[]) =>
    Promise.all(nodeIds.flatMap((node) => queries.map((query) => ask(node, query))));

  const first = await pass(
    plan.nodeIds,
    plan.patient ? [PatientSearch.query(plan.patient)] : filtered(plan, plan.name),
  );
  if (plan.patient || hasFound(first) || first.every(hasFailed)) return { answers: first, note: '' };

  // Among several nodes, one that is down would delay every further pass.
  const leftOut = new Set(plan.nodeIds.length > 1 ? first.filter(hasFailed).map(({ node }) => node) : []);
  const asked = plan.nodeIds.filter((node) => !leftOut.has(node));
  const kept = first.filter(({ node }) => leftOut.has(node));
  let answers = first;
  for (const { queries, note } of laterPasses(plan)) {
    if (!isWanted()) break;
    answers = [...(await pass(asked, queries)), ...kept];
    if (hasFound(answers)) return { answers, note };
  }
  return { answers, note: '' };
}
