/** The card in a corner of the viewer that leads through the basics on the open study. */
import '../help.css';
import { button, el } from '../../kit/dom.ts';
import { savePref } from '../../kit/preferences/preferences.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { mouseTiles } from '../../viewer/workspace/tools/mouseCard.ts';
import { cardHeader, progressBar } from './cardParts.ts';
import { isUnderWay, NEEDS_STUDY, STATE_KEY, saveState, saveStep, storedStep } from './progress.ts';
import { type RunningStep, STEPS } from './steps.ts';

const POLL_MS = 300;

let card: HTMLElement | null = null;
let leaving = new AbortController();
let poll = 0;
let lit: Element | null = null;

const showsImage = () => app.viewports.some(({ image }) => image);

function light(target: Element | null): void {
  if (target === lit) return;
  lit?.classList.remove('tutor-target');
  target?.classList.add('tutor-target');
  lit = target;
}

function stopWatching(): void {
  clearInterval(poll);
  light(null);
}

function close(): void {
  leaving.abort();
  stopWatching();
  card?.remove();
  card = null;
}

function pause(): void {
  saveState('paused');
  close();
  showStatus('Обучение на паузе. Продолжить: Настройки → Обучение');
}

function finish(): void {
  saveState('done');
  saveStep(0);
  close();
}

function watch(step: RunningStep, text: HTMLElement, onDone: () => void): void {
  // What stands in the element may have been translated.
  let written = '';
  function update(): void {
    const wanted = step.text();
    if (wanted !== written) text.textContent = wanted;
    written = wanted;
    light(step.target?.() ?? null);
  }
  update();
  if (!step.done) return;
  poll = window.setInterval(() => {
    if (!step.done!()) return update();
    stopWatching();
    onDone();
  }, POLL_MS);
}

function show(index: number): void {
  close();
  saveStep(index);
  saveState('run');
  // The first step asks the same.
  document.getElementById('mouse-card')?.remove();
  savePref('osr_mouse_ask', '0');

  const { id, title, slab, begin } = STEPS[index]!;
  const next = () => show(index + 1);
  const onward = () => button('Дальше', next, { className: 'button primary' });
  const buttons =
    index === STEPS.length - 1
      ? [button('Готово', finish, { className: 'button primary' })]
      : [
          button('Позже', pause, { className: 'button plain' }),
          id === 'mouse' ? onward() : button('Пропустить шаг', next),
        ];
  const count = el('small', { className: 'quiet' }, `Обучение · шаг ${index + 1} из ${STEPS.length}`);
  const text = el('p', { role: 'status' });
  const answers = el('div', { className: 'answers' }, ...buttons);
  card = el(
    'section',
    { id: 'tutor', className: `card tutor-card${slab ? ' slab' : ''}`, ariaLabel: 'Обучение' },
    cardHeader(count, 'Закрыть. Продолжить можно в настройках', pause),
    el('h2', {}, title),
    text,
    id === 'mouse' && mouseTiles(),
    progressBar(Math.round((100 * (index + 1)) / STEPS.length)),
    answers,
  );
  card.dataset.step = id;
  // Enter and Space press its buttons; the other keys still belong to the images.
  card.onkeydown = (event) => void (['Enter', ' '].includes(event.key) && event.stopPropagation());
  document.body.append(card);

  leaving = new AbortController();
  watch(begin(leaving.signal), text, () => {
    card!.classList.add('done');
    answers.replaceChildren(el('b', { className: 'tutor-success' }, 'Получилось'), onward());
  });
}

function onStudy(): void {
  const isForReading = !app.analysisWindow && !app.monitorView;
  // While the rest of a study is being opened, its viewports still change by themselves.
  if (isUnderWay() && !card && isForReading && !app.opening && showsImage()) show(storedStep(STEPS.length));
}

function start(restart: boolean): boolean {
  if (restart) saveStep(0);
  saveState('run');
  if (showsImage()) show(storedStep(STEPS.length));
  else showStatus(NEEDS_STUDY);
  return showsImage();
}

export function startTutor(): void {
  provide('Tutor', {
    steps: STEPS.length,
    start,
    onStudy,
    get running() {
      return card !== null;
    },
  });
  // A study that comes back as it was left is opened, too, and not laid out anew.
  viewerEvents.on('studyOpened', onStudy);
  // Another window started the tutorial, paused it or brought it to its end.
  addEventListener('storage', ({ key, newValue }) => {
    if (key !== STATE_KEY) return;
    if (newValue === 'run') setTimeout(onStudy, POLL_MS);
    else close();
  });
}
