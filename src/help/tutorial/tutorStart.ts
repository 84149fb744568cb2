/** The database window's way into the tutorial: it finds a study, and the viewer does the rest. */
import { DEMO_PATIENT_ID, type DemoProgress } from '../../base/records/studies.ts';
import { Database } from '../../database/database.ts';
import type { ListedStudy } from '../../database/list/listedStudy.ts';
import { selectedStudy } from '../../database/list/selection.ts';
import { unambiguous } from '../../i18n/language.ts';
import { button, el } from '../../kit/dom.ts';
import { showStatus } from '../../kit/status/status.ts';
import { cardHeader, progressBar } from './cardParts.ts';
import { NEEDS_STUDY, saveState, saveStep } from './progress.ts';

/**
 * Names the offer and the progress card alike, so the heading stays the same from the offer
 * through the loading.
 */
const DEMO_TITLE = 'Учебные снимки';
/**
 * Keyed like WARNINGS by where the demo images come from; offerDemo picks one key for both, so a
 * new source needs an entry in each.
 */
const OFFERS = {
  fetched:
    'Обучение удобнее проходить на учебных снимках: обезличенные МРТ головы и КТ грудной клетки. Загрузить их? Это около 60 МБ, один раз.',
  drawn:
    'Обучение удобнее проходить на учебных снимках: МРТ головы и КТ грудной клетки. Программа нарисует их сама за несколько секунд, интернет не нужен.',
};
const WARNINGS = {
  fetched: 'Не удалось загрузить. Проверьте подключение к интернету и попробуйте ещё раз.',
  drawn: 'Не удалось записать учебные снимки. Проверьте место на диске и попробуйте ещё раз.',
};

/**
 * The one card this module shows, or null. Every change of content replaces the whole element, so
 * references to parts of an earlier card go stale.
 */
let card: HTMLElement | null = null;

function removeCard(): void {
  card?.remove();
  card = null;
}

/**
 * Takes the old card away first, so that two never stand in the page with the same id. Key presses
 * inside the card stop there and do not reach handlers further up the page.
 */
function showCard(heading: HTMLElement, ...content: (HTMLElement | false)[]): void {
  removeCard();
  card = el('section', { id: 'tutor-offer', className: 'card tutor-card' }, heading, ...content);
  card.onkeydown = (event) => event.stopPropagation();
  document.body.append(card);
}

const closable = (title: string) => cardHeader(el('h2', {}, title), 'Не сейчас', removeCard);

/**
 * Prefers a demo study with an MR series, then takes the first demo study; undefined when the
 * database holds none.
 */
function demoStudy(): ListedStudy | undefined {
  const demos = Database.all().filter(({ patientId }) => patientId === DEMO_PATIENT_ID);
  return demos.find(({ mods }) => mods.includes('MR')) ?? demos[0];
}

const ownStudy = (): ListedStudy | undefined => selectedStudy() ?? Database.all()[0];

/**
 * Saves "run" only after the study has opened: if opening throws, the state stays "paused".
 * Without a study it shows the hint and still saves "run".
 */
async function tutorOn(study: ListedStudy | undefined): Promise<void> {
  removeCard();
  if (study) {
    // A viewer that is open already acts on the change to "run", also when it was "run" before.
    saveState('paused');
    await Database.open(study);
  } else showStatus(NEEDS_STUDY);
  saveState('run');
}

function showProgress(text: string, percent: number): void {
  showCard(el('h2', {}, DEMO_TITLE), el('p', { role: 'status' }, text), progressBar(percent));
}

/**
 * Reports that arrive when no progress bar is showing are dropped; otherwise a late one would
 * replace the offer or bring back a removed card. An unknown or zero total counts as 0 %, and 61
 * of 60 gives 102, cut to 100.
 */
export function followDemoProgress({ done, total, unpack }: DemoProgress): void {
  if (!card?.querySelector('.tutor-bar')) return;
  const percent = total ? Math.min(100, Math.round((100 * done) / total)) : 0;
  if (unpack) showProgress('Добавляю в базу…', 100);
  else showProgress(`Загрузка… ${percent} %`, percent);
}

/**
 * The refresh must come before demoStudy, which looks for the new images in the database's list.
 * An empty answer or an error leads back to the offer, this time with its warning.
 */
async function fetchDemo(): Promise<void> {
  showProgress('Загрузка…', 0);
  const answer = await api.demo.get();
  if (!answer || 'error' in answer) return offerDemo(true);
  await Database.refresh();
  await tutorOn(demoStudy() ?? ownStudy());
}

/**
 * The button for the doctor's own study appears only if there is one, but the study is looked up
 * again on the click, so a selection made meanwhile counts.
 */
async function offerDemo(failed: boolean): Promise<void> {
  const source = (await api.demo.drawn()) ? 'drawn' : 'fetched';
  const load = button(unambiguous('Загрузить', 'Загрузить учебные снимки'), fetchDemo, { className: 'button primary' });
  showCard(
    closable(DEMO_TITLE),
    el('p', {}, OFFERS[source]),
    failed && el('p', { className: 'tutor-warning' }, WARNINGS[source]),
    el('div', { className: 'answers' }, ownStudy() && button('На моём исследовании', () => tutorOn(ownStudy())), load),
  );
  // Only an element that is already in the page can take the focus, so this follows showCard.
  load.focus();
}

/**
 * Without a restart the stored step is kept. Demo images already in the database skip the offer.
 */
export function tutorStart(restart: boolean): Promise<void> {
  if (restart) saveStep(0);
  const demo = demoStudy();
  return demo ? tutorOn(demo) : offerDemo(false);
}

/** For a doctor who had the program before it had a tutorial. */
export function offerTutorial(): void {
  // Declining just removes the card and saves nothing here; accepting begins at step 0 whatever
  // step was stored.
  showCard(
    closable('Новое: обучение по шагам'),
    el(
      'p',
      {},
      'Три минуты на открытом исследовании: листание, яркость, измерения, окна. Позже его можно пройти в «Настройки → Обучение».',
    ),
    el(
      'div',
      { className: 'answers' },
      button('Не сейчас', removeCard),
      button('Пройти обучение', () => tutorStart(true), { className: 'button primary' }),
    ),
  );
}
