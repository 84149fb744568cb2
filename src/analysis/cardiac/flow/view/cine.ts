/*
 * Plays the phases of the open plane in a loop at about the heart's pace and keeps the mouse hint
 * in step with it. The stop function in `end` doubles as the playing flag: `toggle` sets it,
 * `stop` clears it, and `show` reads it for both texts, so `show` must run after either. Each
 * frame goes through the session's `showPhase`.
 */
import { clamp } from '../../../../base/numbers.ts';
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { hotkeys } from '../../../../kit/hotkeys/hotkeys.ts';
import { playPhases, speedControl } from '../../shared/cine.ts';
import { button } from '../../shared/controls.ts';
import { MOUSE, mouseScheme } from '../../shared/mouseScheme.ts';
import { type FlowSession, TOOL_NAMES } from '../state/session.ts';

/**
 * In ms, for planes whose beat length is unknown: with 25 phases a frame lasts 800 / 25 = 32 ms,
 * within the limits of 25 and 200.
 */
const USUAL_RR = 800;

/** The film with its button and speed, and the line that says what the mouse does meanwhile. */
export function createCine(session: FlowSession) {
  let end: (() => void) | undefined;
  const speed = speedControl();
  const key = hotkeys.label('cdCine');
  const title = T('Показать фазы одну за другой, в темпе сердца') + (key && ` (${key})`);
  const play = button({ className: 'button', title, onclick: toggle });
  const mouseLine = el('span', {
    className: 'flow-mouse',
    title:
      'Что делает мышь. Правая кнопка и нажатое колесо настраиваются в разделе «Функция»: щёлкните там по инструменту «Яркость», «Сдвиг», «Масштаб» или «Фазы» правой кнопкой или колесом',
  });

  function show(): void {
    const { right, middle } = mouseScheme();
    const actions = [
      ['Л', TOOL_NAMES[session.tool]],
      ['П', MOUSE[right]],
      ['К', MOUSE[middle]],
      ['колесо', end ? 'скорость кино' : 'фазы'],
    ];
    mouseLine.replaceChildren(...actions.flatMap(([part, action]) => [el('b', {}, part), el('span', {}, action)]));
    play.textContent = end ? 'Стоп' : 'Кино';
  }

  function stop(): void {
    end?.();
    end = undefined;
    show();
  }

  function toggle(): void {
    if (end) {
      stop();
      return;
    }
    const { beat, nt } = session.plane;
    const interval = clamp((beat.rr || USUAL_RR) / nt, 25, 200);
    end = playPhases(
      () => session.showPhase(session.t + 1),
      () => interval / speed.speed(),
    );
    show();
  }

  session.events.on('changed', show);
  // The frame time was worked out from the former plane's beat and phases, so the film can't
  // simply run on.
  session.events.on('planeOpened', stop);
  return { play, speed, mouseLine, toggle, stop, playing: () => !!end };
}

export type Cine = ReturnType<typeof createCine>;
