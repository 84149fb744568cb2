/** What the doctor is asked before the report leaves the panel, alike for the buttons and for the paste key. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { T } from '../../i18n/language.ts';
import { lacksSize } from '../drafting/calculated.ts';
import { templateDoubts } from '../editor/leaving.ts';
import { textOf } from '../editor/markup.ts';
import { openOrdersIn } from '../editor/openOrders.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { draftTexts, withoutDraft } from '../editor/savedDraft.ts';
import { isSimple, type StudyReport } from '../editor/state.ts';
import { ui } from '../elements/elements.ts';
import { saysCorrection, withCorrectionsJoined } from '../language/corrections.ts';
import { distinct, dPlain, sentencesOf } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { doubtedIn } from '../placing/slips.ts';
import { assistedIn, impressionChanged, STALE } from './conclusion.ts';
import { type DraftAction, isAssembling } from './draftState.ts';
import { holdText, openDoubts, reviewOf, tail } from './keptDraft.ts';

interface Question {
  /** `words`: something that was said would stay behind. Where that is all there is, no second press answers it. */
  about: 'all' | 'words' | 'conclusion' | 'draft' | 'correction' | 'order' | 'template';
  /** Beside what else is open then: the second press answers all of it. */
  sentences: string[];
}

/** What the doctor was asked about a report as it stands, and the description that its conclusion doesn't know. */
export const asked = new WeakMap<
  OpenReport,
  { action: DraftAction; described: string; at: number; sentences: string[] }
>();

/** The free dictation and the corrections with which a report has left before: the doctor knows of them. */
export const settled = new WeakMap<StudyReport, string[]>();

const isOpen = (sentence: string): boolean => saysCorrection(sentence) || lacksSize(sentence);

/** Asked after each pause in typing, which leaves the dictation as it is. */
const doubtedWords = memoizeByText((dictation) => doubtedIn(withCorrectionsApplied(asWritten(dictation)).text));

/** «Киста справа 7 мм. Нет, слева.» and «Выпот ___ мм.», as it was dictated or typed into a section, or said to the assistant. */
export function correctionsIn(report: OpenReport): string {
  const doubted = doubtedWords(report.asm?.said ?? '');
  const isDoubted = (sentence: string) => doubted.some((words) => ` ${dPlain(sentence)} `.includes(` ${words} `));
  return distinct(
    [...report.sections.map(({ said }) => textOf(said)), assistedIn(report)?.text ?? '']
      .flatMap((text) => sentencesOf(withCorrectionsJoined(text)))
      .filter((sentence) => isOpen(sentence) || isDoubted(sentence)),
  ).join(' ');
}

/** Those that the doctor hasn't let go yet. */
function newCorrections(held: StudyReport, leaving: OpenReport): string {
  const corrections = correctionsIn(leaving);
  return settled.get(held)?.includes(corrections) ? '' : corrections;
}

/** What is asked about them; empty when there are none. */
export function correctionsLeftOpen(held: StudyReport, leaving: OpenReport): string[] {
  const corrections = newCorrections(held, leaving);
  if (!corrections) return [];
  return [
    lacksSize(corrections)
      ? 'В тексте не хватает размера. Впишите его или нажмите ещё раз, чтобы оставить место:'
      : 'В тексте осталась поправка. Исправьте её или нажмите ещё раз, чтобы оставить:',
    `«${corrections}»`,
  ];
}

/** In the simple window copying, Word and the notes take the draft in, too. Else the report leaves without it. */
export const asLeaving = (report: OpenReport, action: DraftAction): OpenReport =>
  action === 'accept' || isSimple() ? report : withoutDraft(report);

/** Beside the corrections, which are quoted. On "accept" the doctor has the notes on numbers, words and sides right above the button. */
function needsReview(report: OpenReport, action: DraftAction, corrections: string): boolean {
  const { meaning, lost, extra, back, made, sides } = reviewOf(report);
  const draft = report.asm!;
  // The words of a checked draft are the doctor's own, wherever they stand.
  const doubts = openDoubts(report).filter(
    ({ why }) => !(isSimple() && draft.checked) || why === /* no-i18n */ 'раздел',
  );
  const quoted = dPlain(corrections);
  if (meaning || doubts.length || draft.attention.some((one) => !quoted.includes(dPlain(one)))) return true;
  return action !== 'accept' && (Boolean(sides) || [lost, extra, back, made].some((list) => list?.length));
}

const COMPARE_FIRST = 'Сверьте черновик с исходным текстом. Для принятия нажмите ещё раз.';

const NOT_ASSEMBLED =
  'В «Надиктовано» остался текст, который не войдёт в описание. Соберите черновик или нажмите ещё раз, чтобы продолжить без этого текста.';

/** Why something would stay out of the report; empty when nothing would. */
function staysBehind(held: StudyReport, accepting: boolean): string {
  const { report } = held;
  const { asm: draft, raw, voiceConflicts } = report;
  if (!draft) return raw.trim() && !settled.get(held)?.includes(raw) ? NOT_ASSEMBLED : '';
  const isWaiting = voiceConflicts.length + draft.unclear.length > 0 || Boolean(tail(report));
  if (!accepting && isWaiting)
    return 'Черновик и фразы без раздела останутся в окне описания. Нажмите ещё раз, чтобы продолжить без них.';
  if (!accepting && holdText(draftTexts(report)))
    return 'Черновик останется в окне описания. Примите его или нажмите ещё раз, чтобы продолжить без него.';
  if (voiceConflicts.length) return COMPARE_FIRST;
  if (draft.unclear.length)
    return 'Фразы без раздела останутся в «Надиктовано». Проверьте описание и нажмите ещё раз, чтобы продолжить без них.';
  return isWaiting ? NOT_ASSEMBLED : '';
}

/** Which orders were not carried out; empty when all were. */
export function ordersLeftOpen(leaving: OpenReport): string[] {
  const said = distinct(openOrdersIn(leaving).map((order) => `«${order.said}»`));
  return said.length
    ? ['Не выполнено. Исправьте сами или нажмите ещё раз, чтобы оставить как есть:', said.join(', ')]
    : [];
}

const WHY_HELD: Record<Question['about'], string> = {
  all: 'Часть сказанного не вошла в описание.',
  words: 'Часть сказанного не вошла в описание.',
  conclusion: STALE,
  draft: 'Черновик ещё не сверен с диктовкой.',
  correction: 'В тексте осталась поправка.',
  order: 'Часть команд не выполнена.',
  template: 'В тексте шаблона остались вопросы.',
};

/** Why the paste key has nothing to give, in the interface's language; empty when copying would ask nothing. */
export function whyHeld(held: StudyReport): string {
  if (isAssembling()) return T('Описание ещё собирается.');
  const about = ui.typed.value.trim() ? 'words' : questionBefore(held, 'copy')?.about;
  return about ? `${T(WHY_HELD[about])} ${T('Вернитесь к нему и нажмите «Копировать описание».')}` : '';
}

export function questionBefore(held: StudyReport, action: DraftAction): Question | null {
  const { report } = held;
  const { asm: draft, voiceConflicts } = report;
  const leaving = asLeaving(report, action);
  const taken = leaving.asm !== null;
  const ask = (about: Question['about'], ...sentences: string[]): Question => ({ about, sentences });
  if (draft && !holdText(draftTexts(report)) && draft.unclear.length + voiceConflicts.length > 0)
    return ask('all', 'Выберите раздел хотя бы для одной фразы или нажмите «Вернуть как было».');
  const behind = staysBehind(held, taken);
  if (behind) return ask('words', behind);
  const corrections = newCorrections(held, leaving);
  if (taken && needsReview(report, action, corrections)) return ask('draft', COMPARE_FIRST);
  if (impressionChanged(leaving)) return ask('conclusion', 'Чтобы продолжить, нажмите ещё раз.');
  if (corrections) return ask('correction');
  if (action === 'accept') return null;
  return openOrdersIn(leaving).length ? ask('order') : templateDoubts().length ? ask('template') : null;
}
