/** The language model in the assistant: its switch, its reminders and the text in the doctor's style. */
import type { Advice, AssistantAnswer } from '../../../base/records/assistant.ts';
import { el } from '../../../kit/dom.ts';
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';
import { canUseCloud } from '../../cloud/availability.ts';
import { gate } from '../../cloud/consent.ts';
import { namesOfPatient } from '../../editor/panelStudy.ts';
import { panel, shownTemplate } from '../../editor/state.ts';
import { action, answers, openBox } from '../../elements/dialogs.ts';
import { tell, ui } from '../../elements/elements.ts';
import { sampleText } from '../../templates/sampleText.ts';
import { chosenOptions } from '../choices.ts';
import { readyText } from '../compose.ts';
import { waiting } from '../conclusion.ts';
import { assistantEvents, current, type Finding, isStillOpen, namesOf, redraw } from './liveDraft.ts';

const SWITCH = 'osr_ai_net';
/**
 * Kept when the model is switched off, so the notice isn't shown again at the next switching on.
 */
const NOTICE_ACCEPTED = 'osr_ai_net_ok';
/**
 * Counted from the last edit, as each new edit starts the wait afresh.
 */
const ADVICE_AFTER_MS = 1500;

/** By the codes of failures. */
export const NOTES: Record<string, string> = {
  ack: 'Текст облачному помощнику не отправлен. Помощник понимает слова сам',
  limit: 'В этом заключении нейросеть уже ответила столько раз, сколько можно. Дальше помощник понимает слова сам',
  paused: 'Нейросеть сегодня на паузе. Помощник понимает слова сам',
  offline: 'Нет связи с нейросетью. Помощник понимает слова сам',
  personal: 'В словах могут быть данные пациента, поэтому нейросети они не отправлены. Помощник понимает слова сам',
};

/**
 * Belongs to the open finding: `startModel` resets all of it when another one is opened. An edit
 * clears only `restyled`, so older advice stays until a new answer replaces it.
 */
export const model = {
  /** It refused for the open finding, which goes on without it. */
  refused: false,
  /** With the question that it answers. */
  advice: null as (Advice & { key: string }) | null,
  restyled: '',
};

/**
 * The stored switch alone isn't enough: the cloud has to be usable at the moment of asking. Off by
 * default.
 */
export const isSwitchedOn = (): boolean => canUseCloud() && loadPref(SWITCH, '0') === '1';
export const isInUse = (): boolean => isSwitchedOn() && !model.refused;

/**
 * The part that the queries for advice and for style have in common.
 */
export const about = ({ region, pathology }: Finding) => ({
  region: region.region,
  p: pathology.id,
  study: panel.shown?.uid ?? '',
  patient: namesOfPatient(),
});

/** Asks again once the doctor has seen what will be sent, and agrees. A failed request counts as no answer. */
export async function withConsent<T extends object>(ask: () => Promise<AssistantAnswer<T>>) {
  // A rejected request is logged and turns into null, so callers only test for a missing answer or
  // an `error` in it.
  const asked = async () => (await ask().catch(console.error)) ?? null;
  const answer = await asked();
  // The question is put only for an error that carries a preview. If the doctor declines, the
  // first answer is returned with its code; if he agrees, the second one is returned whatever it
  // is, so there are at most two requests.
  return answer && 'error' in answer && answer.preview && (await gate(answer.preview)) ? asked() : answer;
}

async function askForAdvice(): Promise<void> {
  const finding = current();
  if (!finding || !isInUse()) return;
  const { choices } = finding;
  // A wording that the doctor hasn't confirmed is left out: of a confirmed «a» and an offered «b»
  // only «a» is sent.
  const free = choices.free.flatMap(({ t, ok }) => (ok ? t : []));
  const query = { ...about(finding), sel: chosenOptions(choices), size: choices.size, free };
  // The whole query serves as the key, so an edit that leaves these values as they were costs no
  // request. A failed answer stores no key, and the next edit asks again.
  const key = JSON.stringify(query);
  if (key === model.advice?.key) return;
  const answer = await api.report.aiAdvise(query);
  // The finding may have been closed, or an entry taken back, during the wait. Entries added
  // meanwhile don't discard the answer.
  if (!answer || !isStillOpen(finding)) return;
  if (!('error' in answer)) {
    model.advice = { ...answer, key };
    redraw();
    // Nobody asked for reminders, so they neither open the consent question nor repeat what a phrase was told.
  } else if (NOTES[answer.error] && !['ack', 'personal'].includes(answer.error)) tell(NOTES[answer.error]!);
}

let adviceTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * The old timer is cleared before the check, so a pending question is dropped even if the model
 * has gone out of use. With edits at 0 and 1000 ms and a wait of 1500, there is one question, at
 * 2500 ms.
 */
function adviseAfter(ms: number): void {
  clearTimeout(adviceTimer);
  if (isInUse()) adviceTimer = setTimeout(() => askForAdvice().catch(console.error), ms);
}

function switchOn(): void {
  savePref(NOTICE_ACCEPTED, '1');
  savePref(SWITCH, '1');
  // Gives the model another try on a finding for which it had refused. This has to come before
  // `adviseAfter`, which sets no timer while `refused` is true.
  model.refused = false;
  tell('Нейросеть включена');
  redraw();
  adviseAfter(0);
}

function showNotice(): void {
  const paragraphs = [
    'Нейросеть лучше понимает разговорные и сокращённые слова. Ей отправляются только слова, которые вы сказали или напечатали помощнику, и список пунктов этой патологии.',
    'Не отправляются: фамилия, возраст, номер исследования, снимки, остальной текст описания. Серверы находятся в России, запись запросов на них отключена. Не диктуйте помощнику данные пациента.',
    'Нейросеть не видит снимков. Она раскладывает ваши слова по пунктам и напоминает, что ещё стоит посмотреть при такой картине. В описание попадает только подтверждённое вами.',
  ].map((text) => el('p', {}, text));
  // `box` is declared further down. That works because the handlers run on a click, after it has
  // been assigned; calling one while the content is being built would throw.
  const accept = () => {
    box.close();
    switchOn();
  };
  const buttons = answers(
    action('Не сейчас', () => box.close()),
    action('Включить', accept, 'primary'),
  );
  const content = [...paragraphs, buttons];
  const box = openBox({ title: 'Нейросеть в помощнике', className: 'assist-notice', content, onClose: redraw });
}

/**
 * The first switching on only opens the notice, and the switch stays off until the doctor accepts
 * there. After switching off, a timer still running ends without a request, since `askForAdvice`
 * checks again.
 */
export function switchModel(on: boolean): void {
  if (on) {
    (loadPref(NOTICE_ACCEPTED, '0') === '1' ? switchOn : showNotice)();
    return;
  }
  savePref(SWITCH, '0');
  tell('Нейросеть выключена: помощник понимает слова сам, без интернета');
  redraw();
}

/**
 * Changes nothing in the report: the new wording is kept in `model.restyled` for the doctor to
 * compare. Every other outcome ends with a message, except when the finding changed during the
 * wait.
 */
export async function restyle(finding: Finding): Promise<void> {
  const { pathology, choices } = finding;
  if (waiting(pathology, choices).all)
    return tell('Сначала подтвердите подсвеченное: в вашем стиле переписывается только подтверждённый текст');
  const text = readyText(pathology, choices);
  const sample = sampleText(shownTemplate(), namesOf(finding));
  // Both lengths are needed: a text of 19 characters is turned down however long the sample is.
  if (text.length < 20 || sample.length < 60)
    return tell('В шаблоне этого раздела нет текста, по которому можно взять ваш стиль');
  tell('Подбираю формулировки в вашем стиле…');
  const query = { ...about(finding), text, sample };
  // The doctor asked for this himself, so here, unlike with the reminders, the consent question
  // may appear.
  const answer = await withConsent(() => api.report.aiStyle(query));
  // A choice made meanwhile would be lost with the older text.
  if (!isStillOpen(finding) || readyText(pathology, current()!.choices) !== text) return;
  if (!answer || 'error' in answer) {
    if (answer?.error === 'changed')
      return tell('Вариант в вашем стиле отброшен: в нём изменилось число или сторона. Текст остался как был');
    // No answer at all, or a code that `NOTES` doesn't have, gets the general message.
    return tell(NOTES[answer?.error ?? ''] ?? 'Вариант в вашем стиле не получился. Текст остался как был');
  }
  if (answer.text === text) return tell('Текст уже в вашем стиле: менять нечего');
  // Stored before the redraw, so that the variant can be in the column when it is looked up for
  // scrolling.
  model.restyled = answer.text;
  redraw();
  ui.slots.assistantColumn.querySelector('.assist-restyled')?.scrollIntoView({ block: 'nearest' });
  tell('Готов вариант в вашем стиле: сравните и выберите');
}

export function startModel(): void {
  assistantEvents.on('restarted', () => Object.assign(model, { refused: false, advice: null, restyled: '' }));
  assistantEvents.on('edited', () => {
    // The variant was made from the text before this edit, and choosing it now would lose the
    // change.
    model.restyled = '';
    adviseAfter(ADVICE_AFTER_MS);
  });
}
