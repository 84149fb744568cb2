/** Works over parts of the page that are new or have changed. A part may hold others of the list. */
export type Tend = (parts: readonly Element[]) => void;

const ATTRIBUTES = ['title', 'placeholder', 'aria-label', 'value', 'alt'];
const WHOLE = { childList: true, subtree: true, characterData: true, attributes: true, attributeFilter: ATTRIBUTES };

/** Who tends a page, and its watch. */
interface Care {
  tenders: Tend[];
  watch: MutationObserver;
}

const cares = new WeakMap<Document, Care>();

const isElement = (node: Node): node is Element => node.nodeType === 1;

/** Image windows write texts with every frame; whoever fills them sees to those texts at the source. */
const inImageWindow = (element: Element) => element.closest('.viewport') !== null;

function changedParts(records: MutationRecord[]): Element[] {
  const parts = new Set<Element>();
  for (const { type, target, addedNodes } of records) {
    const around = isElement(target) ? target : target.parentElement;
    if (!around?.isConnected || inImageWindow(around)) continue;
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

function takeCare(page: Document): Care {
  const tenders: Tend[] = [];
  const watch = new MutationObserver((records) => tendTo(changedParts(records), tenders, watch));
  watch.observe(page.documentElement, WHOLE);
  const care = { tenders, watch };
  cares.set(page, care);
  return care;
}

/**
 * Everybody who works over the whole page (translation, key names, icons, column edges) shares one watch. They are
 * called in the order in which they came, before the change is painted, first with the whole page. `page` may be
 * that of a window which this one has opened.
 */
export function tendPage(tend: Tend, page = document): void {
  const { tenders, watch } = cares.get(page) ?? takeCare(page);
  tenders.push(tend);
  tendTo([page.documentElement], [tend], watch);
}
