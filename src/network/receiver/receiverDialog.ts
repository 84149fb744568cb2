/** The receiver's settings, and the studies that it has taken. */
import { latestOnly } from '../../base/latestOnly.ts';
import type { InboxEntry, ReceiverStatus } from '../../base/records/network.ts';
import { button, el } from '../../kit/dom.ts';
import { dayAndTime, fmtDate } from '../../kit/wording/dates.ts';
import { networkDialog } from '../shared/networkDialog.ts';
import { choice, dotted, markChosen, patientName, recordedText } from '../shared/parts.ts';
import { generalPane } from './generalPane.ts';
import { openReceived } from './receivedNotice.ts';
import { routePane } from './routePane.ts';
import './receiverDialog.css';

/**
 * The inbox shows the first fifty entries in the order they are given.
 */
const MOST_LISTED = 50;

type Section = 'general' | 'scanner';

/**
 * Both panes are built once, when the module loads. `drawAll` can be passed before its definition
 * because function declarations are hoisted. The keys must stay equal to the `Section` values, by
 * which `showPane` compares them.
 */
const panes = { general: generalPane(drawAll), scanner: routePane(drawAll) };
const generalTab = choice('general', 'Общий приём', () => showPane('general'));
const routeTab = choice('scanner', 'С консоли', () => showPane('scanner'));
const tabs = el('fieldset', { className: 'fseg', ariaLabel: 'Источник DICOM' }, generalTab, routeTab);
// A gliding highlight would stay where the hidden tab was.
for (const tab of [generalTab, routeTab]) tab.dataset.glideOff = '';
const back = button('К узлам PACS', goBack, { className: 'button net-push' });
const inboxList = el('div', { id: 'net-inbox', className: 'net-list' });

/**
 * Tells whether the status that `openReceiver` waits for still belongs to the current opening.
 */
const openings = latestOnly();
let onBack: (() => void) | undefined;

const inboxHead = el(
  'div',
  { className: 'receiver-inbox-head' },
  el('h3', {}, 'Принятые исследования'),
  button('Показать папку в Finder', () => api.net.reveal(), { className: 'button plain' }),
);
const dialog = networkDialog({
  id: 'receiver-dialog',
  title: 'Приём DICOM по сети',
  head: [back],
  content: [
    el('div', { className: 'net-stack' }, tabs, panes.general.element, panes.scanner.element, inboxHead, inboxList),
  ],
  fallback: 'b-net',
  // Closing drops a status still on its way, so it can't draw into a closed dialog, and forgets
  // the way back.
  onClose() {
    openings.cancel();
    onBack = undefined;
  },
});

function goBack(): void {
  // Must be read before closing, since `onClose` clears it.
  const action = onBack;
  dialog.close();
  action?.();
}

/**
 * The other pane is only hidden, so what was typed there is still present on switching back.
 */
function showPane(section: Section): void {
  for (const [name, pane] of Object.entries(panes)) pane.element.hidden = name !== section;
  markChosen(tabs, section);
}

function inboxRow({ patient, desc, date, count, received, from, folder }: InboxEntry): HTMLElement {
  const [day, time] = dayAndTime(received);
  const study = dotted(el('b', {}, patientName(patient)), recordedText(desc || '—'), fmtDate(date));
  // An entry without a sender gives an empty value here, which `dotted` leaves out along with its
  // dot.
  const arrival = dotted(`${count} изобр.`, `принято ${day.slice(0, 5)}, ${time}`, from && `от ${from}`);
  const open = () => {
    dialog.close();
    return openReceived(folder);
  };
  return el(
    'div',
    { className: 'net-row' },
    el('div', {}, ...study, el('small', {}, ...arrival)),
    button('Открыть', open),
  );
}

/**
 * The old rows stay until the answer is there, then all are replaced in one step.
 */
async function drawInbox(): Promise<void> {
  const rows = (await api.net.inbox()).slice(0, MOST_LISTED).map(inboxRow);
  inboxList.replaceChildren(...(rows.length ? rows : [el('p', { className: 'quiet' }, 'Пока ничего не принято')]));
}

/**
 * Replaces the fields of both panes, including unsaved typing. It is for the answer to a change or
 * an opening; events go through `redrawTexts`.
 */
function drawAll(status: ReceiverStatus): void {
  for (const pane of Object.values(panes)) {
    pane.drawInputs(status);
    pane.drawTexts(status);
  }
  void drawInbox();
}

/**
 * Events can come while someone is typing, so only the texts are renewed. With the dialog closed
 * no status is asked for.
 */
async function redrawTexts(): Promise<void> {
  const status = dialog.isOpen && (await api.net.status());
  if (status) for (const pane of Object.values(panes)) pane.drawTexts(status);
}

api.net.onChanged(() => void redrawTexts());
// An arrival changes the counters and the list, while `onChanged` leaves the list alone.
api.net.onReceived(() => {
  void redrawTexts();
  if (dialog.isOpen) void drawInbox();
});

/** With `wayBack` it was opened from the PACS dialog, for the console route alone. */
export async function openReceiver(section: Section = 'general', wayBack?: () => void): Promise<void> {
  // The dialog opens before the status is asked for, so it appears at once with what was drawn
  // last. If it is closed or opened anew during the wait, `isCurrent` turns false and the late
  // answer is dropped.
  const isCurrent = openings.begin();
  onBack = wayBack;
  back.hidden = !wayBack;
  // A caller that gives `wayBack` has to name the scanner section too: the default would show the
  // general pane with its tab hidden.
  generalTab.hidden = Boolean(wayBack);
  showPane(section);
  dialog.open(panes[section].toggle);
  const status = await api.net.status();
  if (status && isCurrent()) drawAll(status);
}
