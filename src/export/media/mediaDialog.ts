/** Writes the marked studies, or all of a study's patient, onto a stick, into a folder or as a disc image, for the patient to take home. */
import { type BurnResult, STOPPED } from '../../base/records/exports.ts';
import { Database } from '../../database/database.ts';
import type { ListedStudy } from '../../database/list/listedStudy.ts';
import { openAll } from '../../database/opening/filesOf.ts';
import { mayGoOn } from '../../database/opening/gaps.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { button, checkBox, choiceRow, choicesDialog, group, note, sourceLine, stateLine } from '../dialog/controls.ts';
import { chooseTarget, isStopped, STOPPED_TEXT, wholeOrNothing } from '../wholeOrNothing.ts';
import { folderName, writeMedium } from './writeMedium.ts';

const WHAT: ['study' | 'patient', string][] = [
  ['study', 'Это исследование'],
  ['patient', 'Все исследования пациента'],
];
const NOTE =
  'На носитель попадут папка DICOM с оглавлением DICOMDIR (откроет любая программа для просмотра снимков и PACS) и, по желанию, просмотр для пациента. Выберите флешку или папку — внутри создастся папка с именем пациента.';

const source = sourceLine('burn-source');
const what = choiceRow('burn-what', 'Что записать', WHAT, 'study');
const html = checkBox(
  'burn-html',
  'Просмотр в любом браузере («Просмотр.html»: Windows, Mac, телефон, без установки программ)',
  true,
);
const iso = checkBox('burn-iso', 'Ещё сделать образ диска ISO для записи на CD/DVD', false);
const anonymize = checkBox('burn-anon', 'Обезличить (для конференции или второго мнения)', false);
const go = button('burn-go', 'Выбрать флешку или папку…', 'button primary');
const burn = button('burn-write', 'Записать на диск');
const reveal = button('burn-reveal', 'Показать в папке');
const stop = button('burn-stop', 'Остановить');
const state = stateLine('burn-state');
const dialog = choicesDialog(
  'burn-dialog',
  'Запись на флешку или диск',
  [source, what.element, group(html.element, iso.element, anonymize.element, note(NOTE))],
  [state.element, el('div', { className: 'answers' }, reveal, burn, stop, go)],
  describe,
);

/** The target of the last run. */
let token = '';
/** The studies that were marked for that run, when it made a disc image. */
let imageOf: string | undefined;

/**
 * Serves as a key for the marks at one moment. The UIDs are joined in the order of the marks, so
 * two studies "1.2" and "1.3" give "1.2,1.3". With nothing marked it is the empty string.
 */
const markedNow = () =>
  Database.marked()
    .map(({ studyUid }) => studyUid)
    .join();

/**
 * The patient choice counts when exactly one study is marked. With two or more, the marked studies
 * are taken as they are, even if the hidden row still says "patient". With none marked the list is
 * empty, and both callers that start something stop there.
 */
function chosenStudies(): ListedStudy[] {
  const marked = Database.marked();
  const [study] = marked;
  return study && marked.length === 1 && what.value === 'patient' ? Database.mediaStudies(study) : marked;
}

function describe(): void {
  const studies = chosenStudies();
  const dates = studies.map(({ date }) => fmtDate(date) || T('без даты')).join(', ');
  const images = studies.reduce((sum, { count }) => sum + count, 0);
  // Follows the rule in chosenStudies, which ignores this row for several marked studies.
  what.element.hidden = Database.marked().length > 1;
  // Names are listed once each, dates once per study: three studies of one patient show one name
  // and three dates.
  const people = [...new Set(studies.map(({ patientName }) => patientName || T('Без имени')))];
  source.textContent = [people.join(', '), dates, T(`${images} изобр.`)].join(' · ');
}

/** Under another study's name the button would hand one patient the disc of another. */
function offerBurning(): void {
  burn.hidden = !imageOf || imageOf !== markedNow();
}

/**
 * The result goes to the status line too, so it can be read after the dialog is closed.
 */
function conclude(text: string, isError = false): void {
  state.say(text, isError);
  showStatus(text);
}

/**
 * Asks about gaps, then for a target, and then writes under the target's token. Leaving at either
 * question changes neither the token nor the image of the run before, so their buttons stay
 * usable. Errors end in the state line and don't reach the caller.
 */
async function run(): Promise<void> {
  const studies = chosenStudies();
  if (!studies.length) return;
  // Taken before the first await, because the marks may change during a long run and the image
  // belongs to the studies read above.
  const marked = markedNow();
  const choices = { anonymize: anonymize.input.checked, html: html.input.checked, iso: iso.input.checked };
  // Also the sign of a run in progress, which openMediaDialog reads.
  go.disabled = true;
  try {
    const opened = await openAll(studies);
    const gaps = opened.map((one) => one.opened);
    if (!(await mayGoOn(gaps, 'Записать'))) return;
    const target = await chooseTarget('folder', folderName(studies, choices.anonymize));
    if (!target) return;
    token = target.token;
    // The token now names the new target, so an image from the run before must no longer be
    // offered with it.
    imageOf = undefined;
    burn.hidden = reveal.hidden = true;
    stop.hidden = false;
    state.say('Запись…');
    const { text, hasImage, isWhole } = await wholeOrNothing(
      'burn',
      token,
      () => writeMedium(token, opened, choices),
      (result) => result.isWhole,
    );
    conclude(text, !isWhole);
    // Depends on the image alone: a run with some failed files can still offer its disc image. The
    // key is that of the start, so offerBurning hides the button if other studies are marked by
    // now.
    if (hasImage) imageOf = marked;
    offerBurning();
    reveal.hidden = false;
  } catch (error) {
    const text = isStopped(error) ? STOPPED_TEXT : T(`Ошибка: ${(error as Error).message}`);
    // A stop by the user is a result like others, not an error, here and in the line below.
    Progress.finish('burn', isStopped(error) ? STOPPED : text, !isStopped(error));
    conclude(text, !isStopped(error));
  } finally {
    // Runs after the early returns as well, otherwise a declined question would leave the button
    // dead.
    go.disabled = false;
    stop.hidden = true;
  }
}

function burnText(result: BurnResult): string {
  if (!result.ok) return T(`Запись не началась: ${result.error || 'образ не найден'}`);
  return result.how === 'windows'
    ? 'Открылось средство записи дисков: вставьте чистый диск и нажмите «Записать»'
    : 'Образ показан в Finder: правая кнопка → «Записать образ на диск», вставьте чистый диск';
}

go.onclick = run;
stop.hidden = true;
// The key 'burn' is shared by all the progress calls of a run, here, in writeMedium and in
// writeViewer.
stop.onclick = () => Progress.stop('burn');
reveal.onclick = () => void api.exp.reveal(token);
burn.title = 'Записать образ на CD или DVD: вставьте чистый диск';
burn.onclick = async () => {
  const result = await api.exp.burn(token);
  state.say(burnText(result), !result.ok);
};
api.exp.onMediaProgress(({ done, total }) => Progress.set('burn', 'Запись DICOM', done, total));

export function openMediaDialog(): void {
  if (!chosenStudies().length) return;
  // During a run the state line keeps what it says about the writing; otherwise the result of an
  // earlier run is cleared.
  if (!go.disabled) state.say('');
  reveal.hidden = true;
  // The disc button can come back on reopening, if the same studies are marked as for the last
  // image.
  offerBurning();
  describe();
  dialog.open(go);
}
