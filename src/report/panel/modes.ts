/** The simple window and the detailed one, and the assistant beside the text. */
import { savePref } from '../../kit/preferences/preferences.ts';
import { assistant } from '../assistant/column/liveDraft.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { isAssistantOn, isFree, isSimple, panel, SETTINGS } from '../editor/state.ts';
import { tell, ui } from '../elements/elements.ts';
import { isAtRest } from '../review/draftState.ts';

/** In the simple window the panel's name opens the menu. */
const NAME_AS_BUTTON = {
  role: 'button',
  tabindex: '0',
  'aria-haspopup': 'menu',
  title: 'Шаблон, Word, заметки и другие действия',
};

/**
 * Draws from the present state alone, so it may run as often as wished; the panel also calls it
 * whenever its controls are redrawn.
 */
export function drawMode(): void {
  const simple = isSimple();
  ui.root.classList.toggle('simple', simple);
  ui.root.classList.toggle('free', isFree());
  ui.root.classList.toggle('typing', panel.typing);
  // In the detailed mode the attributes must go again, as a click on the name does nothing there.
  for (const [name, value] of Object.entries(NAME_AS_BUTTON)) {
    if (simple) ui.name.setAttribute(name, value);
    else ui.name.removeAttribute(name);
  }
  ui.assistantRow.hidden = !assistant.region;
  // Setting this from code fires no change event, so switchAssistant does not run again.
  ui.assistantSwitch.checked = isAssistantOn();
}

/**
 * Also runs when another window has stored a new mode. The classes are set before the listeners
 * hear of it.
 */
export function modeChanged(): void {
  drawMode();
  reportEvents.emit('modeChanged');
}

export function switchWindowMode(): void {
  if (!isAtRest()) {
    tell('Сначала закончите диктовку и дождитесь сборки');
    return;
  }
  // The setting is saved before anything is drawn, and the message below asks for the mode again,
  // so it tells of the new one.
  savePref(SETTINGS.simple, isSimple() ? '0' : '1');
  modeChanged();
  tell(
    isSimple()
      ? 'Простой режим: одна кнопка «Диктовать», протокол собирается сам'
      : 'Подробный режим: режимы диктовки, помощник и все кнопки окна',
  );
}

export function switchAssistant(on: boolean): void {
  savePref(SETTINGS.side, on ? '1' : '0');
  modeChanged();
  tell(on ? 'Помощник по пунктам показан рядом с текстом' : 'Помощник по пунктам убран: текст занимает всю ширину');
}
