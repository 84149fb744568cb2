/** Works over parts of the page that are new or have changed. A part may hold others of the list. */
export type Tend = (parts: readonly Element[]) => void;

/** Hears that elements came, went or changed their state. */
export type Notice = (changes: readonly MutationRecord[]) => void;

const TEXTS = ['title', 'placeholder', 'aria-label', 'value', 'alt'];
const STATES = ['class', 'hidden', 'open', 'disabled', 'aria-disabled'];
const WHOLE = {
  childList: true,
  subtree: true,
  characterData: true,
  attributes: true,
  attributeFilter: [...TEXTS, ...STATES],
};

/** Who tends a page, and its watch. */
interface Care {
  tenders: Tend[];
  notices: Notice[];
  watch: MutationObserver;
}

const cares = new WeakMap<Document, Care>();

const isElement = (node: Node): node is Element => node.nodeType === 1;

/** Viewports write texts with every frame; whoever fills them sees to those texts at the source. */
const inImageWindow = (element: Element) => element.closest('.viewport') !== null;

/** Nothing of the page's shape depends on what changes between the images either. */
const inImageGrid = (element: Element) => element.closest('.viewport, #grid, .cd-cell') !== null;

const changesState = ({ attributeName }: MutationRecord) => STATES.includes(attributeName ?? '');

function changedParts(records: readonly MutationRecord[]): Element[] {
  const parts = new Set<Element>();
  for (const record of records) {
    const { type, target, addedNodes } = record;
    const around = isElement(target) ? target : target.parentElement;
    if (!around?.isConnected || changesState(record) || inImageWindow(around)) continue;
    const added = [...addedNodes];
    if (type !== 'childList' || added.some((node) => !isElement(node))) parts.add(around);
    for (const node of added) if (isElement(node) && node.isConnected) parts.add(node);
  }
  return [...parts];
}

function tendTo(parts: readonly Element[], who: readonly Tend[], watch: MutationObserver): void {
  if (parts.length) for (const tend of who) tend(parts);
  // What the tenders themselves changed must not wake them again.
  watch.takeRecords();
}

function hear(records: readonly MutationRecord[], { tenders, notices, watch }: Care): void {
  if (!records.length) return;
  tendTo(changedParts(records), tenders, watch);
  const changes = records.filter(
    (record) =>
      (record.type === 'childList' || changesState(record)) && isElement(record.target) && !inImageGrid(record.target),
  );
  if (changes.length) for (const notice of notices) notice(changes);
}

function careOf(page: Document): Care {
  const known = cares.get(page);
  if (known) return known;
  const care: Care = { tenders: [], notices: [], watch: new MutationObserver((records) => hear(records, care)) };
  care.watch.observe(page.documentElement, WHOLE);
  cares.set(page, care);
  return care;
}

/**
 * Everybody who works over the whole page (translation, key names, icons, column edges) shares one watch. They are
 * called in the order in which they came, before the change is painted, first with the whole page. `page` may be
 * that of a window which this one has opened.
 */
export function observeDom(tend: Tend, page = document): void {
  const care = careOf(page);
  hear(care.watch.takeRecords(), care);
  care.tenders.push(tend);
  tendTo([page.documentElement], [tend], care.watch);
}

/**
 * For those who follow the page's shape rather than its texts: they hear of new, gone, shown, hidden, marked and
 * disabled elements, after the tenders, and change nothing on the spot.
 */
export function onPageChange(notice: Notice, page = document): void {
  careOf(page).notices.push(notice);
}

/** Makes a change that nobody needs to hear of. */
export function withoutObserving(change: () => void, page = document): void {
  const care = careOf(page);
  hear(care.watch.takeRecords(), care);
  change();
  care.watch.takeRecords();
}
