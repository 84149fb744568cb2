/** The panel's less frequent actions. */
import { keyOf } from '../../kit/commands/commands.ts';
import type { MenuItem } from '../../kit/menu/menuItems.ts';
import { dictation } from '../dictation/dictationState.ts';
import { getSecondSpeech } from '../dictation/modelOffers.ts';
import { addToNotes } from '../editor/output.ts';
import { isSimple, panel, shownReport } from '../editor/state.ts';
import { switchTyping } from '../editor/typing.ts';
import { undoLast } from '../editor/undo.ts';
import { isTypedInto, ui } from '../elements/elements.ts';
import { openReportMenu } from '../elements/menu.ts';
import { MENU_ICONS } from '../elements/menuIcons.ts';
import { historyCount, toggleHistory } from '../history/history.ts';
import { assemble } from '../review/assemble.ts';
import { canAssemble, isAssembling, isAtRest } from '../review/draftState.ts';
import { asmDone } from '../review/takeDraft.ts';
import { canRestart, restart } from '../templates/startAnew.ts';
import { openTemplates } from '../templates/templatesWindow.ts';
import { pickFrames } from '../word/framePicker.ts';
import { openInWord } from '../word/openInWord.ts';
import { switchWindowMode } from './modes.ts';

type Row = MenuItem & { run(): unknown };

/**
 * The id finds the icon here and the chosen row in openMore, so it must be unique within the menu.
 * What is given in `more` comes last and wins.
 */
const row = (id: keyof typeof MENU_ICONS, name: string, run: Row['run'], more: Partial<MenuItem> = {}): Row => ({
  id,
  name,
  run,
  icon: MENU_ICONS[id],
  ...more,
});

/**
 * Built anew at each opening, so that ticks, disabled rows and the count in the history's name are
 * those of that moment. With 3 entries the row reads "История (3)"; with none it has no number and
 * is disabled.
 */
function moreItems(): (Row | '-')[] {
  const rows = [
    row('tpl', 'Шаблон описания…', openTemplates),
    row('word', 'Открыть в Word', openInWord),
    row('local', 'Собрать на компьютере', () => assemble(true), {
      title: 'Без отправки текста и звука в облако',
      disabled: !canAssemble(),
    }),
    row('frames', 'Снимки для Word…', pickFrames, { key: keyOf('reportFrames') }),
    row('note', 'В заметки', addToNotes),
    '-' as const,
    row('hist', historyCount() ? `История (${historyCount()})` : 'История', toggleHistory, {
      disabled: !historyCount(),
    }),
    row('undo', 'Отменить последнее', undoLast),
    shownReport()?.asm && row('back', 'Вернуть как было', () => isAssembling() || asmDone(false)),
    row('speech2', 'Скачать вторую модель речи…', getSecondSpeech, { disabled: !isAtRest() }),
    dictation.available && row('type', 'Печатать вместо диктовки', switchTyping, { checked: panel.typing }),
    row('restart', 'Начать описание заново…', restart, { disabled: !canRestart() }),
    '-' as const,
    row('full', 'Подробный режим', switchWindowMode, {
      title: 'Режимы диктовки, помощник по патологии и все кнопки окна',
      checked: !isSimple(),
    }),
  ];
  // A row whose condition failed is false or undefined here and drops out; the '-' separators are
  // non-empty strings and stay.
  return rows.filter((one) => !!one);
}

/**
 * Stops the browser's own response, such as its context menu or scrolling by the space bar, and
 * keeps the event from the handlers further up.
 */
function openMore(event: Event, anchor: HTMLElement): void {
  event.preventDefault();
  event.stopPropagation();
  const items = moreItems();
  // The choice is looked up in the same list that was shown, so a change of state while the menu
  // is open cannot swap the action. Separators have no id and are passed over.
  openReportMenu(anchor, items, (id) => void items.find((item): item is Row => item !== '-' && item.id === id)?.run());
}

/**
 * The listeners are added once and ask for the mode at each event, so a switch of modes needs no
 * rewiring.
 */
export function startMoreMenu(): void {
  ui.more.addEventListener('click', (event) => openMore(event, ui.more));
  ui.name.addEventListener('click', (event) => isSimple() && openMore(event, ui.name));
  // The name merely has the role of a button, so Enter and the space bar cause no click by
  // themselves.
  ui.name.addEventListener('keydown', (event) => {
    if (isSimple() && (event.key === 'Enter' || event.key === ' ')) openMore(event, ui.name);
  });
  ui.root.addEventListener('contextmenu', (event) => {
    // Text fields keep their usual context menu, and so does a place where another handler has
    // already dealt with the event.
    const inText = event.defaultPrevented || isTypedInto(event.target);
    if (isSimple() && !inText) openMore(event, ui.name);
  });
}
