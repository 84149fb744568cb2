/** The speech models are downloaded when the doctor first wants them. */
import type { SpeechProgress, SpeechState } from '../../base/records/speech.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { isSimple, panel } from '../editor/state.ts';
import { confirm } from '../elements/dialogs.ts';
import { tell, ui } from '../elements/elements.ts';
import { isAtRest } from '../review/draftState.ts';
import { dictation, update } from './dictationState.ts';

const TASK = ['speech', 'Загрузка распознавания речи'] as const;
/**
 * Stands in for the total while that is reported as 0.
 */
const USUAL_BYTES = 160e6;

/**
 * Progress is broadcast, so this lets `showDownload` ignore reports while this page has no
 * download of its own under way.
 */
let downloading = false;

/**
 * False when the answer is an error, or null because another download is running. A rejected call
 * passes through, with the flag cleared all the same.
 */
async function download(second: boolean, note: string): Promise<boolean> {
  update({ note });
  downloading = true;
  const work = api.speech.get(second).then((answer) => Boolean(answer && 'ok' in answer));
  try {
    return await Progress.run(...TASK, () => work);
  } finally {
    downloading = false;
  }
}

/**
 * With 40 MB done and no total, the whole is taken as 160 MB, which gives 25 %. While unpacking,
 * the bar is left as it is and the note alone changes.
 */
export function showDownload({ done, total, unpack }: SpeechProgress): void {
  if (!downloading) return;
  const whole = total || USUAL_BYTES;
  const [doneMb, wholeMb] = [done, whole].map((bytes) => Math.round(bytes / 1e6));
  if (!unpack) Progress.set(...TASK, done, whole, `${Math.round((100 * done) / whole)} %`);
  update({ note: unpack ? 'Распаковываю…' : `Скачиваю распознавание речи: ${doneMb} из ${wholeMb} МБ` });
}

/** Without a speech model, and without a way to one, the panel is for typing. */
export async function lookForModel(): Promise<SpeechState | null> {
  const state = await api.speech.state();
  update({ available: Boolean(state?.model || state?.published.first) });
  // The switch goes one way: a model that turns up later does not bring the panel back from
  // typing. The event is sent on the change itself, not at each look.
  if (!dictation.available && !panel.typing) {
    panel.typing = true;
    reportEvents.emit('modeChanged');
  }
  return state ?? null;
}

/** Whether the model that dictation needs is there afterwards. */
export async function ensureModel(): Promise<boolean> {
  // Looks afresh each time, so a model installed since the last look is found without a question.
  const state = await lookForModel();
  if (state?.model) return true;
  if (!state?.published.first) {
    update({
      note: 'Для диктовки нужна модель распознавания речи: на этом компьютере её нет, и скачать её пока нельзя. Напечатайте находки, и черновик соберётся из них.',
    });
    if (isSimple()) ui.typed.focus();
    return false;
  }
  const question =
    'Для диктовки нужно один раз скачать распознавание речи (160 МБ). Эта модель распознаёт речь на компьютере. Скачать сейчас?';
  // A refusal is an answer like a missing model: false, with nothing downloaded.
  if (!(await confirm(question, 'Скачать'))) return false;
  const installed = await download(false, 'Скачиваю распознавание речи…');
  // Cleared after success and failure alike, since the download's progress was written into the
  // same note.
  update({ note: '' });
  if (!installed) tell('Не удалось скачать распознавание речи. Проверьте интернет и попробуйте ещё раз');
  return installed;
}

/** Gives the outcome, for the state line. */
async function offerSecondModel(): Promise<string> {
  // The reasons against an offer are checked first, so the question comes up just when a download
  // can follow.
  const state = await api.speech.state();
  if (state?.second) return 'Вторая модель речи уже установлена';
  if (!state?.secondSupported) return 'Для второй модели речи нужно 8 ГБ оперативной памяти';
  if (!state.published.second) return 'Вторую модель речи скачать пока нельзя';
  const question =
    'Скачать вторую локальную модель русской речи (158 МБ)? Она помогает распознавать медицинские термины.';
  // An empty outcome leaves the state line blank after a refusal.
  if (!(await confirm(question, 'Скачать'))) return '';
  return (await download(true, 'Скачиваю вторую модель речи…'))
    ? 'Вторая модель речи установлена'
    : 'Не удалось скачать вторую модель речи. Попробуйте ещё раз';
}

/**
 * Does nothing unless the draft is at rest. `starting` is held through the question and the
 * download, and released even if one of them throws.
 */
export async function getSecondSpeech(): Promise<void> {
  if (!isAtRest()) return;
  update({ starting: true, note: '' });
  try {
    dictation.note = await offerSecondModel();
  } finally {
    update({ starting: false });
  }
}
