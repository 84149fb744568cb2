/** Dictation in the report panel: from the microphone to the engine, and its phrases into the report. */
import { isAtHand } from '../editor/panelStudy.ts';
import './dictation.css';
import type { DictationEnd, RecognisedText } from '../../base/records/speech.ts';
import { loadPref } from '../../kit/preferences/preferences.ts';
import { setTyping } from '../../kit/unsavedWork.ts';
import { change } from '../document/changes.ts';
import { heard } from '../editor/heard.ts';
import { appendPhrase, cleanPhrase } from '../editor/phrases.ts';
import { onPanelChange } from '../editor/reportEvents.ts';
import { isFree, isSimple, panel, SETTINGS, type StudyReport } from '../editor/state.ts';
import { STUDY_FIRST, tell } from '../elements/elements.ts';
import { assemble } from '../review/assemble.ts';
import { isAssembling } from '../review/draftState.ts';
import { startControls } from './controls.ts';
import { dictation, update } from './dictationState.ts';
import { takePhrase } from './intake.ts';
import { type Microphone, openMicrophone } from './microphone.ts';
import { ensureModel, lookForModel, showDownload } from './modelOffers.ts';

const NO_MICROPHONE = 'Микрофон не найден или к нему нет доступа';

const ENDS: Record<DictationEnd | 'turnedAway', string> = {
  turnedAway: 'Диктовка остановлена: открыто другое исследование',
  replaced: 'Диктовка остановлена: она идёт в другом окне',
  engine: 'Распознавание речи прервалось. Проверьте последние фразы и включите диктовку снова',
};

/** While listening: the study that is dictated on, and its free dictation at the start. */
let recording: { held: StudyReport; rawBefore: string; microphone: Microphone | null } | null = null;
let stopInFlight: Promise<void> | null = null;
/** The engine ended this dictation while the microphone was still being opened. */
let endedEarly = false;

async function connectMicrophone(): Promise<Microphone | null> {
  try {
    return await openMicrophone({
      onBlock(samples, level) {
        dictation.level = level;
        api.speech.audio(samples);
      },
      onLost: () => void stop(false).then(() => tell(NO_MICROPHONE)),
    });
  } catch (error) {
    // The program has allowed it by now, so a refusal is the system's.
    const refused = (error as Error).name === 'NotAllowedError';
    if (!endedEarly)
      tell(refused ? 'Нет доступа к микрофону. Разрешите его для Quillora в настройках системы' : NO_MICROPHONE);
    return null;
  }
}

/** The microphone is granted only to the window that dictates, so the engine is asked first. */
async function listen(held: StudyReport): Promise<void> {
  if (!isAtHand(held)) return;
  endedEarly = false;
  const started = await api.speech.start(held.uid);
  if (!started || 'error' in started) return tell('Распознавание речи не запустилось на этом компьютере');
  const microphone = isAtHand(held) ? await connectMicrophone() : null;
  if (!microphone || endedEarly || !isAtHand(held)) {
    microphone?.close();
    await api.speech.stop();
    return;
  }
  const { raw } = held.report;
  recording = { held, rawBefore: raw, microphone };
  setTyping(takeLastPhrase, true);
  if (!raw.trim()) held.voice = { ...held.voice, raw, takes: [], alternatesOverflow: false };
  Object.assign(dictation, { listening: true, since: Date.now() });
}

async function start(): Promise<void> {
  if (dictation.starting || (isFree() && isAssembling())) return;
  const held = panel.shown;
  if (!held) return tell(STUDY_FIRST);
  update({ starting: true, note: '' });
  try {
    if (!(await ensureModel())) return;
    update({ note: 'Включаю микрофон…' });
    await listen(held).finally(() => update({ note: '' }));
  } finally {
    update({ starting: false });
  }
}

async function stopNow(andAssemble: boolean): Promise<void> {
  const ending = recording;
  if (!ending) return;
  const { held, rawBefore } = ending;
  ending.microphone?.close();
  ending.microphone = null;
  update({ stopping: true });
  try {
    // The last phrase arrives before this answer.
    const take = await api.speech.stop();
    if (take !== true && held.voice.raw !== undefined) held.voice.takes.push(take);
  } finally {
    recording = null;
    setTyping(takeLastPhrase, false);
    update({ listening: false, stopping: false, hearing: false });
  }
  if (andAssemble && isSimple() && isAtHand(held) && held.report.raw !== rawBefore) void assemble();
}

export function stop(andAssemble: boolean): Promise<void> {
  stopInFlight ??= stopNow(andAssemble).finally(() => {
    stopInFlight = null;
  });
  return stopInFlight;
}

/** The window may close right after the doctor has said it. */
const takeLastPhrase = () => stop(false);

/** The panel was closed, and opened for the next patient before the last phrase came: that waits in its own report. */
const keepFor = (held: StudyReport, dictionary: string) => (said: string) =>
  change(held, (report) => {
    report.raw = appendPhrase(report.raw, cleanPhrase(said, dictionary));
  });

function onText(phrase: RecognisedText): void {
  if (!recording) return;
  const { held } = recording;
  const dictionary = loadPref(SETTINGS.words, '');
  takePhrase(held, phrase, held === panel.shown ? heard : keepFor(held, dictionary), dictionary);
}

function end(reason: keyof typeof ENDS): Promise<void> {
  tell(ENDS[reason]);
  // It stays on the panel: the doctor may be speaking on with the eyes on the images.
  update({ note: ENDS[reason] });
  return stop(false);
}

function onEnded(reason: DictationEnd): void {
  endedEarly = true;
  void end(reason);
}

/** The report that was dictated when the doctor went on to another one. */
let leftBehind: StudyReport | null = null;

/** What ended the dictation on the study before tells nothing of the next one. */
export async function turnAway(): Promise<void> {
  if (dictation.listening || dictation.starting) {
    leftBehind = panel.shown;
    await end('turnedAway');
    // The panel may have to turn twice: away from the last patient, and to the next one once he has been read.
  } else if (dictation.note === ENDS.turnedAway && panel.shown !== leftBehind) update({ note: '' });
}

/** Starts or stops, with the panel shown. */
export const toggleDictation = (): Promise<void> => (dictation.listening ? stop(true) : start());

export function startDictation(): void {
  // Once a draft is being made the doctor has moved on, and its review needs the room.
  onPanelChange(() => {
    if (isAssembling()) dictation.note = '';
  });
  startControls(() => void toggleDictation());
  void lookForModel();
  api.speech.onText(onText);
  api.speech.onVoice((hearing) => update({ hearing: hearing && dictation.listening }));
  api.speech.onProgress(showDownload);
  api.speech.onEnded(onEnded);
}
