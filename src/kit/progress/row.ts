import { el } from '../dom.ts';
import { restingWaves } from './waves.ts';

const PIECES = ['label', 'info', 'more', 'percent', 'left'] as const;
export type RowTexts = Record<(typeof PIECES)[number], string>;

/** The look of the row: a known total, no total (the row breathes), or how the work ended. */
export type RowState = 'counted' | 'open-ended' | 'done' | 'failed';
const STATES: RowState[] = ['counted', 'open-ended', 'done', 'failed'];

/** Fills the display's element with its pieces and writes to them only what has changed. */
export function createRow(row: HTMLElement, stop: () => void) {
  const glow = el('div', { className: 'pg-glow', ariaHidden: 'true' });
  glow.innerHTML = restingWaves();
  glow.append(el('i', { className: 'pg-edge' }));
  const pieces = Object.fromEntries(
    PIECES.map((name) => [name, el(name === 'label' ? 'b' : 'span', { className: `pg-${name}` })]),
  ) as Record<(typeof PIECES)[number], HTMLElement>;
  pieces.label.ariaLive = 'polite';
  const sheets = el('span', { className: 'pg-sheets', ariaHidden: 'true' }, ...[0, 1, 2, 3].map(() => el('i')));
  const stopButton = el('button', { type: 'button', className: 'pg-stop', hidden: true, onclick: stop }, 'Остановить');
  row.replaceChildren(glow, ...Object.values(pieces), stopButton, sheets);

  // The page may hold a translation of what was written, so it can't tell whether a text is new.
  const written: Partial<RowTexts> & { title?: string; fill?: string } = {};
  let fitting = false;

  /** The estimate is a luxury: it goes when it would squeeze what stands beside it. */
  function fitEstimate(): void {
    if (fitting) return;
    fitting = true;
    requestAnimationFrame(() => {
      fitting = false;
      const { label, info, left } = pieces;
      left.hidden = !written.left;
      const cutOff = (piece: HTMLElement) => piece.scrollWidth > piece.clientWidth;
      if (left.offsetWidth && [label, info, left].some(cutOff)) left.hidden = true;
    });
  }
  new ResizeObserver(fitEstimate).observe(row);

  return {
    write(texts: RowTexts): void {
      for (const name of PIECES) {
        if (written[name] === texts[name]) continue;
        written[name] = texts[name];
        pieces[name].textContent = texts[name];
      }
      const title = [texts.label, texts.info, texts.left, texts.more].filter(Boolean).join(' · ');
      if (written.title !== title) {
        written.title = title;
        row.title = title;
      }
      if (texts.left) fitEstimate();
    },
    offerStop(on: boolean): void {
      if (stopButton.hidden === on) stopButton.hidden = !on;
    },
    /** How far the glow reaches; null takes the level away. */
    fill(percent: number | null): void {
      const fill = percent === null ? '' : `${percent.toFixed(1)}%`;
      if (written.fill === fill) return;
      written.fill = fill;
      row.style.setProperty('--fill', fill);
    },
    state(state: RowState): void {
      for (const name of STATES) row.classList.toggle(name, name === state);
    },
  };
}
