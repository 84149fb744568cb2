/** One assembly, from the doctor's words to a draft in the panel. After every wait it looks whether they still stand. */
import type { AssembledDraft, DraftAnswer, VoiceConflicts } from '../../base/records/drafts.ts';
import type { DraftRequest } from '../../base/records/report.ts';
import { T } from '../../i18n/language.ts';
import { app } from '../../viewer/display/app.ts';
import { canUseCloud } from '../cloud/availability.ts';
import { cloudGate } from '../cloud/consent.ts';
import { isDictating } from '../dictation/dictationState.ts';
import { change } from '../document/changes.ts';
import { PickTemplate } from '../drafting/aiKb.ts';
import { MAX_DICTATION } from '../drafting/local/plan.ts';
import { unfinishedTemplate } from '../editor/leaving.ts';
import { noVoice } from '../editor/openReport.ts';
import { isAtHand, panelStudy } from '../editor/panelStudy.ts';
import { refreshPanel, reportEvents } from '../editor/reportEvents.ts';
import { sectionBlock } from '../editor/sections.ts';
import { lines } from '../editor/sectionText.ts';
import { isSimple, panel, type StudyReport, shownTemplate } from '../editor/state.ts';
import { confirm } from '../elements/dialogs.ts';
import { tell } from '../elements/elements.ts';
import { isBeyondTemplates, modalityOf } from '../templates/guessTemplate.ts';
import { applyTemplate } from '../templates/startAnew.ts';
import { sexOf } from '../word/formFields.ts';
import { conclude } from './conclusion.ts';
import { continued } from './continued.ts';
import { type DraftInput, draftInput, draftRequest } from './draftRequest.ts';
import { assemblies, canAssemble, problems } from './draftState.ts';
import { holdText } from './keptDraft.ts';
import { mergeAnswer } from './merge.ts';

/** Drafts of which the doctor was not told yet, by their first section: he may be with another patient when one comes. */
const untold = new WeakMap<StudyReport, number>();

const FAILED = 'Не удалось собрать черновик. Исходный текст сохранён.';
const OFFLINE = 'Нет связи с нейросетью. Проверьте интернет и нажмите «Собрать с AI» ещё раз';

type Choice = Pick<DraftRequest, 'local' | 'voiceApproved'>;

/** In the simple window the dictation's first words may name another template. */
async function pickTemplate(held: StudyReport): Promise<void> {
  const { text, fromSections, onto } = draftInput();
  const study = panelStudy()!;
  // Every template that a dictation can name says that an MRI was done.
  if (!isSimple() || fromSections || onto.asm || modalityOf(study) !== 'MR') return;
  const before = held.report.tpl;
  const picked = PickTemplate(text, panel.templates, before, sexOf(study), isBeyondTemplates(panel.templates, study));
  // The doctor may have refused the switch, or taken it back.
  if (!picked || held.switchedFrom === before) return;
  await applyTemplate(picked.id);
  held.switchedFrom = before;
}

function isFit({ report }: StudyReport, { text, fromSections }: DraftInput): boolean {
  const { sections } = report;
  if (!sections.length || sections.some((_, i) => unfinishedTemplate(i))) return false;
  if (text.length > MAX_DICTATION)
    problems.set(
      report,
      fromSections
        ? 'Для одного запроса сократите текст в разделах до 6000 символов.'
        : 'Для одного запроса сократите текст в поле «Надиктовано» до 6000 символов.',
    );
  return text.length <= MAX_DICTATION;
}

/** Null when the doctor cancelled. */
async function askConsent(request: DraftRequest): Promise<Choice | null> {
  const answer = await api.report.aiDraft({ ...request, preview: true });
  if (!answer || !('localOnly' in answer)) throw new Error('The draft request gave no preview');
  const { preview, localOnly } = answer;
  const consent = localOnly
    ? 'local'
    : await cloudGate({ ...preview, source: request.fromSections ? 'sections' : 'raw' });
  if (consent === 'cancel') return null;
  if (consent === 'local' || !preview.voice) return { local: consent === 'local' };
  const question = [
    T('Отправить запись звука через сервер разработчика во внешний сервис распознавания речи?'),
    T(
      'Отправляйте запись только без данных пациента. Если отменить, для сборки будет использован распознанный на компьютере текст.',
    ),
  ];
  return { local: false, voiceApproved: await confirm(question.join(' '), 'Распознать в облаке') };
}

/** Where a cloud transcript differs from the local one, the draft is made of what both agree on. */
async function requestDraft(request: DraftRequest, stands: () => boolean): Promise<DraftAnswer | null> {
  const answer = await api.report.aiDraft(request);
  if (!answer || !('voiceReview' in answer) || !stands()) return answer;
  return api.report.aiDraft({ ...request, voiceReviewId: answer.voiceReview.id, voiceChoice: 'agreed' });
}

export function tellDraft(): void {
  const { shown } = panel;
  const section = untold.get(shown!);
  if (section === undefined || !shown?.report.asm) return;
  untold.delete(shown);
  sectionBlock(section)?.scrollIntoView({ block: 'start' });
  tell(
    shown.report.asm.speechParts.length > 1 ? 'Протокол дополнен.' : 'Черновик собран.',
    isSimple() ? 'Прочитайте текст и нажмите «Копировать описание»' : 'Проверьте текст и нажмите «Принять в описание»',
  );
}

/** Also into a report that the doctor has left: a draft that only waited in memory would be lost with the window. */
function putDraft(held: StudyReport, answer: AssembledDraft, input: DraftInput): void {
  held.voice = { ...noVoice(), raw: held.voice.raw };
  change(held, (report) => {
    const { sections, asm } = input.onto;
    Object.assign(report, { sections: sections.map((section) => ({ ...section })), asm });
    mergeAnswer(report, answer, input.text, input.fromSections);
    conclude(report);
  });
  untold.set(held, Math.min(...Object.keys(answer.secs).map(Number)));
  tellDraft();
}

function takeAnswer(held: StudyReport, input: DraftInput, answer: DraftAnswer | null): void {
  const { voiceConflicts = [], agreedText = input.text } = (answer ?? {}) as VoiceConflicts;
  if (voiceConflicts.length) {
    // The sentences in dispute leave the dictation and wait for the doctor's choice.
    change(held, (report) => {
      report.voiceConflicts.push(...voiceConflicts);
      report.raw = lines(input.onto.asm?.rawBase, agreedText);
    });
    held.voice = noVoice();
  }
  if (answer && 'secs' in answer && (holdText(answer.secs) || answer.unclear.length || voiceConflicts.length)) {
    putDraft(held, answer, { ...input, text: agreedText });
    return;
  }
  const isOffline = answer && 'error' in answer && answer.error === 'offline';
  problems.set(held.report, isOffline ? OFFLINE : FAILED);
}

async function run(held: StudyReport, local: boolean): Promise<void> {
  await pickTemplate(held);
  if (!isAtHand(held)) return;
  const { report, voice } = held;
  const input = continued(draftInput());
  if (!isFit(held, input)) return;
  const setting = { study: panelStudy()!, series: app.active?.series, template: shownTemplate(), voice, local };
  const request = draftRequest(report, input, setting);
  const state = () => {
    const { tpl, raw, sections } = held.report;
    return JSON.stringify([tpl, raw.trim(), sections]);
  };
  const before = state();
  const stands = () => state() === before;

  const choice = local ? { local } : await askConsent(request);
  if (!choice || !stands() || (isAtHand(held) && isDictating())) return;
  assemblies.set(held, { since: Date.now(), local: choice.local });
  refreshPanel();
  const answer = await requestDraft({ ...request, ...choice }, stands);
  assemblies.delete(held);
  if (stands()) takeAnswer(held, input, answer);
  else problems.set(held.report, 'Описание изменилось во время обработки. Соберите черновик снова.');
}

/** Never fails; what went wrong stands on the panel. */
export async function assemble(local = !canUseCloud()): Promise<void> {
  // What still stands in the line for typed phrases was said, too.
  reportEvents.emit('leaving');
  const held = panel.shown;
  if (!held || !isAtHand(held) || !canAssemble()) return;
  assemblies.set(held, { local });
  refreshPanel();
  try {
    await run(held, local);
  } catch (error) {
    console.error(error);
    problems.set(held.report, FAILED);
  } finally {
    assemblies.delete(held);
    refreshPanel();
  }
}
