/** Drafts inside the sections: the marks over the assembled draft, and the assistant's blocks. */
import type { Decoration } from 'prosemirror-view';
import { button, el } from '../../kit/dom.ts';
import { draftInReport } from '../assistant/column/inReport.ts';
import { piecesIn, placeInText } from '../document/schema.ts';
import { blockAt, drawMarks, mark, placeOf } from '../document/view.ts';
import { exactText } from '../editor/markup.ts';
import { refreshPanel } from '../editor/reportEvents.ts';
import { sectionBlock, sectionFor } from '../editor/sections.ts';
import { panel, shownReport } from '../editor/state.ts';
import { words } from '../elements/elements.ts';
import { draftMarks } from './marks.ts';
import { draftTitle } from './sourceView.ts';

/** Follows the text with each letter. */
export function markDraft(): void {
  const report = shownReport();
  const marks = (report?.sections ?? []).flatMap(({ before }, i) => {
    const part = before && placeOf(i, 'said');
    if (!part) return [];
    const pieces = piecesIn(panel.shown!.state.doc.slice(part.from, part.to).content);
    return draftMarks(report!, i, exactText(pieces)).map(({ start, end, look, doubt }) =>
      mark('draft', part.from + placeInText(pieces, start), part.from + placeInText(pieces, end, true), {
        class: look.className,
        ...(look.title && { title: look.title }),
        ...(doubt?.maybe && { 'data-doubt': String(report!.asm!.doubts.indexOf(doubt)) }),
      }),
    );
  });
  drawMarks('draft', report?.asm ? [blockAt('draft', 0, draftTitle), ...marks] : []);
}

const link = (label: string, onclick: () => void) => button(label, onclick, { className: 'link' });

function drawBlock(index: number, block: HTMLElement, ...classes: string[]): Decoration {
  block.classList.add('rep-draft');
  sectionBlock(index)?.classList.add('has-draft', ...classes);
  return blockAt('assistant', placeOf(index, 'said')!.to + 1, block);
}

function blocksOf({ of, concl }: NonNullable<ReturnType<typeof draftInReport>>): Decoration[] {
  const blocks = of ? [drawBlock(sectionFor(of.names), el('div', {}, of.view))] : [];
  if (!concl) return blocks;
  const { ok, accept, remove } = concl;
  for (const [kind, text] of Object.entries({ concl: concl.text, rec: concl.rec })) {
    const index = shownReport()!.sections.findIndex(({ k }) => k === kind);
    if (index < 0 || !text) continue;
    const label = el(
      'header',
      {},
      el('span', {}, ok ? 'Принято вами' : 'Вариант по вашему выбору'),
      !ok && kind === 'concl' && link('принять', accept),
      (ok || kind === 'concl') && link('убрать', remove),
    );
    const wording = ok
      ? words(text)
      : el('span', { className: 'rep-offered', title: 'Щелчок принимает этот вариант', onclick: accept }, words(text));
    blocks.push(drawBlock(index, el('div', {}, label, wording), ...(ok ? ['draft-covers'] : [])));
  }
  return blocks;
}

/** What the assistant has ready, behind the doctor's own text. */
export function drawAssistant(): void {
  for (const i of shownReport()?.sections.keys() ?? []) sectionBlock(i)?.classList.remove('has-draft', 'draft-covers');
  const assisted = shownReport() && draftInReport();
  drawMarks('assistant', assisted ? blocksOf(assisted) : []);
  refreshPanel();
}
