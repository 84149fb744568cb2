import { onPageChange } from './domObserver.ts';

/** From the bottom up. The analysis card has a place of its own. */
const CARDS = ['#update-bar', '#toast', '.app-toast:not(#analysis-pop)', '#progress.pg-float'];
const ANY_CARD = CARDS.join(',');
const GAP = 8;
/** The update bar stands in the middle; only in a narrow window does it reach under the corner. */
const CORNER_WIDTH = 400;

const isCard = (node: Node) => node.nodeType === 1 && (node as Element).matches(ANY_CARD);

function isInTheWay(card: HTMLElement): boolean {
  const { width, height, right } = card.getBoundingClientRect();
  if (!width || !height || !card.checkVisibility()) return false;
  return card.id !== 'update-bar' || right > innerWidth - Math.min(CORNER_WIDTH, innerWidth / 2);
}

/** Keeps the cards over the lower right corner from lying on one another. */
export function startCornerStack(): void {
  const sizes = new ResizeObserver(schedule);
  let raised: HTMLElement[] = [];
  let pending = false;

  function layout(): void {
    const cards = [...new Set(CARDS.flatMap((card) => [...document.querySelectorAll<HTMLElement>(card)]))];
    for (const card of raised) card.style.translate = '';
    raised = [];
    let free = Number.NEGATIVE_INFINITY;
    for (const card of cards) {
      sizes.observe(card);
      if (!isInTheWay(card)) continue;
      const { top, bottom } = card.getBoundingClientRect();
      const raise = Math.max(0, Math.ceil(free - (innerHeight - bottom)));
      if (raise) {
        card.style.translate = `0 ${-raise}px`;
        raised.push(card);
      }
      free = innerHeight - top + raise + GAP;
    }
  }

  function schedule(): void {
    if (pending) return;
    pending = true;
    requestAnimationFrame(() => {
      pending = false;
      layout();
    });
  }

  onPageChange((changes) => {
    if (
      changes.some(
        ({ target, addedNodes, removedNodes }) =>
          target === document.body || isCard(target) || [...addedNodes, ...removedNodes].some(isCard),
      )
    )
      schedule();
  });
  addEventListener('resize', schedule);
  schedule();
}
