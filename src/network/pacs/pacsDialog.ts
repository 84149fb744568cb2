/** The PACS dialog of the database window: searching and fetching on one tab, the nodes on the other. */
import type { ListedStudy } from '../../database/list/listedStudy.ts';
import { PatientSearch } from '../../database/search/patientSearch.ts';
import { button, el } from '../../kit/dom.ts';
import { openReceiver } from '../receiver/receiverDialog.ts';
import { networkDialog } from '../shared/networkDialog.ts';
import { loadPacsNodes, pacsNodes } from '../shared/pacsNodes.ts';
import { choice, markChosen } from '../shared/parts.ts';
import { createNodesTab } from './nodesTab.ts';
import { createSearchTab } from './searchTab.ts';
import './pacsDialog.css';

type Tab = 'find' | 'nodes';

let shownTab: Tab = 'find';
/** Moves on with every opening and closing. */
let opening = 0;

/**
 * The callbacks name `dialog` and `tabs` before either is set. That works because they run later;
 * a tab that called them while being created would throw.
 */
const tabs = {
  find: createSearchTab({
    // Remembers the current opening and gives back a question to ask after a wait. Closing and
    // reopening makes the answer false, even though the same tab is shown again.
    stillShown() {
      const since = opening;
      return () => since === opening && shownTab === 'find';
    },
    close: () => dialog.close(),
  }),
  nodes: createNodesTab(async (savedId) => {
    // Reloaded first, so that the node just saved is in the list when it is chosen.
    await reloadNodes();
    if (savedId) tabs.find.chooseNode(savedId);
  }),
};
const tabRow = el(
  'fieldset',
  { id: 'pacs-tabs', className: 'fseg' },
  choice('find', 'Поиск', () => showTab('find')),
  choice('nodes', 'Узлы PACS', () => showTab('nodes')),
);
const routeButton = button('Приём с консоли', openRoute, { className: 'button net-push' });

const dialog = networkDialog({
  id: 'pacs-dialog',
  title: 'PACS',
  head: [tabRow, routeButton],
  content: [tabs.find.element, tabs.nodes.element],
  fallback: 'b-pacs',
  onClose() {
    // Makes every question and every openPacs still waiting from this opening out of date.
    opening++;
    tabs.find.dialogClosed();
  },
});

function showTab(tab: Tab): void {
  shownTab = tab;
  for (const [name, { element }] of Object.entries(tabs)) element.hidden = name !== tab;
  markChosen(tabRow, tab);
}

/**
 * The callback leads back to the nodes tab with what the dialog already holds; nothing is loaded
 * again.
 */
function openRoute(): Promise<void> {
  dialog.close();
  return openReceiver('scanner', () => {
    showTab('nodes');
    dialog.open(routeButton);
  });
}

async function reloadNodes(): Promise<void> {
  await loadPacsNodes();
  for (const tab of Object.values(tabs)) tab.nodesLoaded();
}

/** False when the dialog was closed, or opened again, before it was filled. */
export async function openPacs(tab?: Tab): Promise<boolean> {
  const own = ++opening;
  // Used twice: at once with the nodes known so far, then with the loaded ones, as the list may
  // have been empty before. Without nodes it leads to the tab where one is added.
  const showWanted = () => showTab(tab ?? (pacsNodes().length ? 'find' : 'nodes'));
  showWanted();
  dialog.open();
  const [status] = await Promise.all([api.net.status(), reloadNodes()]);
  // If `own` is 5 and the dialog was closed meanwhile, `opening` is 6, and the focus is left
  // alone.
  if (own !== opening) return false;
  showWanted();
  if (status) tabs.nodes.showReceiver(status);
  tabs[shownTab].firstField.focus();
  return true;
}

/**
 * The order matters: without a patient key nothing opens, and the nodes are counted only after
 * they have loaded.
 */
export async function findPatient(study: ListedStudy): Promise<void> {
  if (PatientSearch.key(study) && (await openPacs('find')) && pacsNodes().length) tabs.find.showPatient(study);
}
