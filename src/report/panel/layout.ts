/** Where the panel's elements stand, from top to bottom. */
import { el } from '../../kit/dom.ts';
import { ui } from '../elements/elements.ts';

const box = (className: string, ...children: Node[]) => el('div', { className }, ...children);
/**
 * Makes a new arrow at each call, since a node stands in one place at a time: a shared one would
 * leave the template's button for the other.
 */
const arrow = () => el('span', { className: 'rep-arrow', ariaHidden: 'true' }, '▾');

export function layOut(): void {
  const { slots } = ui;
  ui.template.append(el('span', {}, 'Шаблон:'), ui.templateName, arrow());
  ui.more.append(arrow());
  ui.turn.append(' ', ui.turnDate);
  ui.more.ariaHasPopup = 'menu';
  ui.header.append(ui.name, ui.template, box('rep-header-buttons', ui.float, ui.detach, ui.close));
  ui.assistantRow.append(ui.assistantSwitch, 'Помощник рядом с текстом');
  // The order here is the order on the screen. The study's line and the turn button need a box of
  // their own, because drawTurn in opening.ts sets the class "apart" on the parent of the study's
  // line.
  ui.root.append(
    ui.grip,
    ui.header,
    box('rep-study', ui.study, ui.turn),
    ui.editBar,
    slots.aboveText,
    box('rep-columns', box('rep-review', slots.sourceColumn, ui.sections), slots.assistantColumn),
    slots.belowText,
    box('rep-bar', slots.barStart, ui.typed, ui.autotext, ui.waiting, ui.assistantRow, ui.undo, slots.barEnd),
    el('footer', { className: 'rep-foot' }, slots.footStart, ui.copy, ui.word, ui.frames, ui.note, ui.restart, ui.more),
    ui.status,
    slots.overlay,
  );
}
