/** The open finding of the shown report, and everything that changes it. Each change can be undone. */
import { createEmitter } from '../../../base/events.ts';
import { isRecord } from '../../../base/isRecord.ts';
import type { LiveAction, LiveDraft, Said } from '../../../base/records/assistant.ts';
import type { KbPathology, KbRegion } from '../../../base/records/knowledgeBase.ts';
import { T } from '../../../i18n/language.ts';
import { asOneStep, type By, change, documentEvents } from '../../document/changes.ts';
import { reveal, sectionBlock, sectionFor } from '../../editor/sections.ts';
import { activeSection, panel, shownReport } from '../../editor/state.ts';
import { DRAFT_FIRST, tell } from '../../elements/elements.ts';
import { assistInsert } from '../../history/assistInsert.ts';
import { capitalised } from '../../language/finishSentence.ts';
import { type AssistChoices, replay } from '../choices.ts';
import { concluded, waiting } from '../conclusion.ts';
import { textSoFar } from '../textSoFar.ts';
import { measuredSize } from './measuredSize.ts';
import { wholeConclusion } from './wholeConclusion.ts';

export const assistant = {
  /** That of the report's template, while the assistant can be used. */
  region: null as KbRegion | null,
  /** The sign whose options are shown. */
  openRow: '',
};

export const assistantEvents = createEmitter<{
  /** Another finding, or none, is open. */
  restarted: [];
  /** The finding got or lost an entry. */
  edited: [];
  redraw: [];
}>();

export const redraw = (): void => assistantEvents.emit('redraw');

export interface Finding {
  region: KbRegion;
  pathology: KbPathology;
  draft: LiveDraft;
  choices: AssistChoices;
}

/** A stored draft of another region stays in the report unseen. */
export function current(): Finding | null {
  const { region } = assistant;
  const live = shownReport()?.live;
  if (!region || !isRecord(live) || live.region !== region.region || !Array.isArray(live.entries)) return null;
  const draft = live as unknown as LiveDraft;
  const pathology = region.pathologies.find(({ id }) => id === draft.p);
  return pathology ? { region, pathology, draft, choices: replay(draft.entries, pathology) } : null;
}

/** For an answer that was waited for: the finding may have got more entries meanwhile, and lost none. */
export function isStillOpen({ draft }: Finding): boolean {
  const now = current()?.draft;
  return now?.at === draft.at && draft.entries.every((entry) => now.entries.includes(entry));
}

export function setLive(draft: LiveDraft | null, event: 'restarted' | 'edited', by?: By): void {
  change(panel.shown!, (report) => Object.assign(report, { live: draft }), by);
  if (event === 'restarted') assistant.openRow = '';
  assistantEvents.emit(event);
  redraw();
}

/** The doctor works in the column or on the image, while the text may stand outside the part of the report in sight. */
function revealText(ofConclusion: boolean): void {
  const finding = current();
  if (!finding) return;
  const conclusionAt = ofConclusion ? shownReport()!.sections.findIndex(({ k }) => k === 'concl') : -1;
  reveal(sectionBlock(conclusionAt < 0 ? sectionFor(namesOf(finding)) : conclusionAt));
}

/** These come from a click in the report, which must not move under the pointer. */
const isMadeInText = (action: LiveAction) =>
  action.k === 'concl' ? action.v !== 'offer' : ['ok', 'freeok', 'freedel'].includes(action.k);

let entriesMade = 0;

/** Gives the id of its entry. */
export function addAction(action: LiveAction, got = ''): string {
  const draft = current()?.draft;
  if (!draft) return '';
  const at = Date.now();
  const id = `${at}-${++entriesMade}`;
  setLive({ ...draft, entries: [...draft.entries, { ...action, id, at, got }] }, 'edited');
  if (!isMadeInText(action)) revealText(action.k === 'concl' || (action.k === 'say' && action.concl));
  return id;
}

interface Wording extends Omit<Said, 'free'> {
  /** In place of what the doctor's own words still say, once he confirms it. */
  free: string;
}

/** The model has read a phrase anew. False when the doctor has taken it back, or the finding is settled. */
export function reword(id: string, { set, size, sizeAt, free }: Wording, got: string): boolean {
  const draft = current()?.draft;
  const entry = draft?.entries.find((one) => one.id === id);
  if (!draft || entry?.k !== 'say') return false;
  const own = entry.free.join(' ');
  // A phrase of which only the model has understood something, and all.
  const isUnderstood = !free && !entry.size && !Object.keys(entry.set).length && (size || Object.keys(set).length > 0);
  const worded = {
    ...entry,
    set: { ...entry.set, ...set },
    ...(size || sizeAt ? { size, sizeAt } : {}),
    ...(free && own ? { free: [free], own: false, instead: own } : isUnderstood ? { free: [] } : {}),
    got: got || entry.got,
  };
  // No step of the doctor's: his undo takes back the phrase.
  setLive({ ...draft, entries: draft.entries.map((one) => (one === entry ? worded : one)) }, 'edited', 'program');
  return true;
}

export function removeEntry(id: string): void {
  const draft = current()?.draft;
  if (!draft) return;
  setLive({ ...draft, entries: draft.entries.filter((entry) => entry.id !== id) }, 'edited');
  tell('Убрано. Остальное на месте');
}

/** The sections that its text may go to, the best first. */
export function namesOf({ region, pathology, choices }: Finding): string[] {
  const chosen = new Map(pathology.signs.map(({ id, options }) => [id, options[Number(choices.sel[id])]]));
  const [level, side = ''] = [chosen.get('level')?.c, chosen.get('side')?.c];
  const active = activeSection()?.t;
  return [
    level && /* no-i18n */ `Сегмент ${level}`,
    /^(справа|слева)$/.test(side) && capitalised(side),
    ...[...chosen.values()].map((option) => option?.section),
    region.anySection && region.pathologies.some(({ section }) => section === active) && active,
    pathology.section,
  ].filter((name) => typeof name === 'string');
}

/** Whether the pathology's draft is open afterwards. What was confirmed of another one goes into the report first. */
export function start(id: string): boolean {
  const { region } = assistant;
  const open = current();
  if (!region?.pathologies.some((one) => one.id === id) || !shownReport()) return false;
  if (open?.draft.p === id) return true;
  if (open?.draft.entries.length && !settle(true)) return false;
  setLive({ region: region.region, p: id, entries: [], at: Date.now() }, 'restarted');
  revealText(false);
  return true;
}

export function tellOpened(): void {
  tell(
    `Помощник: ${current()?.pathology.name}. Диктуйте находки: они встают в список помощника и в текст описания. Подсвеченное ждёт вашего подтверждения`,
  );
}

/** Only from what the doctor said or confirmed. */
const confirmedConclusion = ({ pathology, choices }: Finding) =>
  concluded({ ...pathology, signs: pathology.signs.map((sign) => ({ ...sign, def: null })) }, choices);

/** Makes what is confirmed, or `text` in its place, ordinary text of its section. False when the report refuses. */
export function settle(quiet = false, text?: string): boolean {
  const finding = current();
  if (!finding) return false;
  if (shownReport()?.asm) {
    tell(DRAFT_FIRST);
    return false;
  }
  const { pathology, choices, draft } = finding;
  const body = text ?? textSoFar(pathology, choices);
  const accepted = choices.concl === 'ok' ? wholeConclusion(finding.region, finding) : null;
  const own = accepted ? concluded(pathology, choices) : confirmedConclusion(finding);
  const inserts = Boolean(body || accepted);
  const title = asOneStep(() => {
    const into = inserts && assistInsert(namesOf(finding), body, accepted, pathology.name, own, measuredSize(finding));
    // The conclusion that was asked for is still offered.
    if (into !== undefined) setLive(choices.concl === 'offer' ? { ...draft, p: '', entries: [] } : null, 'restarted');
    if (into !== undefined && accepted) documentEvents.emit('concluded', panel.shown!);
    return into;
  });
  if (title === undefined) return false;
  if (quiet) return true;
  const left = waiting(pathology, choices).all;
  const done = T(`Текст помощника стал обычным текстом раздела «${title}»: его можно править руками`);
  if (body) tell(left ? `${done}. ${T(`Неподтверждённое не вошло: ${left}`)}` : done);
  else tell('Помощник убран из описания');
  return true;
}

export function drop(): void {
  setLive(null, 'restarted');
  tell('Помощник убран из описания. Вернуть можно кнопкой «Отменить»');
}

export const NOTHING_TO_CONFIRM = 'Подтверждать нечего: подсвеченных вариантов нет';

/** The last entry of the finding that was confirmed, also where nothing was left to confirm. */
let confirmed: string | undefined = '';
/** What comes next is hardly a detail of it. */
export const isConfirmed = ({ draft }: Finding): boolean => draft.entries.at(-1)?.id === confirmed;

export function confirmAll({ pathology, choices, draft }: Finding): void {
  const { offered } = waiting(pathology, choices);
  confirmed = offered ? addAction({ k: 'okall' }, 'подтверждено подсвеченное') : draft.entries.at(-1)?.id;
  tell(offered ? `Подтверждено вами: ${offered}` : NOTHING_TO_CONFIRM);
}
