/** The sections on the screen. The doctor types into these elements; `collect` takes their text into the report. */
import { clamp } from '../../base/numbers.ts';
import type { Markup, ReportSection } from '../../base/records/report.ts';
import { quoted, T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { button, setLabel, tell, ui } from '../elements/elements.ts';
import { extensions, reportEvents } from './extensions.ts';
import { cleanMarkup, textOf } from './markup.ts';
import { sectionIndex } from './phrases.ts';
import type { ConfirmedContent } from './sectionText.ts';
import { panel, shownReport, shownTemplate } from './state.ts';
import { templateLabel } from './templateLabel.ts';

export interface SectionView {
  block: HTMLElement;
  title: HTMLElement;
  said: HTMLElement;
  tpl: HTMLElement;
  offSwitch: HTMLButtonElement;
}

let views: SectionView[] = [];

export const sectionView = (index = panel.active): SectionView | undefined => views[index];

/** The index of the section that an element lies in; -1 for none. */
export const sectionAt = (element: Node): number => views.findIndex(({ block }) => block.contains(element));

function part(className: string, markup: string, label: string, spellcheck: boolean): HTMLElement {
  return el('div', {
    className: `rep-part no-i18n ${className}`,
    contentEditable: 'true',
    role: 'textbox',
    ariaMultiLine: 'true',
    ariaLabel: label,
    lang: 'ru',
    spellcheck,
    innerHTML: cleanMarkup(markup),
  });
}

function drawOff(view: SectionView, off: boolean): void {
  view.block.classList.toggle('off', off);
  nameSwitch(view, off);
}

/** By what a click on it does. */
export function nameSwitch({ offSwitch }: SectionView, off: boolean): void {
  const label = off ? 'вернуть шаблон' : 'убрать шаблон';
  if (offSwitch.dataset.label === label) return;
  setLabel(offSwitch, label);
  offSwitch.title = off ? 'Вернуть текст шаблона в этот раздел' : 'Убрать текст шаблона из этого раздела';
}

/** What the report's template says in a section of this title. */
export const templateTextOf = ({ t }: ReportSection): string =>
  shownTemplate()?.sections.find((section) => section.t === t)?.x ?? '';

function buildSection(section: ReportSection): SectionView {
  const title = el('h3', { className: 'rep-title no-i18n', spellcheck: false }, section.t);
  if (panel.editing) title.contentEditable = 'plaintext-only';
  const said = part('rep-said', section.said, section.t, true);
  said.dataset.placeholder = section.hint ?? T('Диктуйте или печатайте');
  const tpl = part('rep-tpl', section.tpl, section.t, false);
  const offSwitch = button('', '', 'plain rep-off');
  offSwitch.hidden = !textOf(tpl) && !templateTextOf(section);
  tpl.classList.toggle('unused', offSwitch.hidden);
  tpl.dataset.placeholder = T('Текст шаблона');

  const head = el(
    'header',
    {},
    title,
    el('span', { className: 'rep-here' }, 'сюда идёт диктовка'),
    offSwitch,
    panel.editing && button('✕', 'Удалить раздел из описания', 'plain rep-remove'),
  );
  const block = el('section', { className: 'rep-section' }, head, said, tpl);
  block.classList.toggle('guided', Boolean(section.hint));
  block.classList.toggle('conclusion', section.k === 'concl');
  const view = { block, title, said, tpl, offSwitch };
  drawOff(view, section.off);
  return view;
}

function markActive(): void {
  for (const [i, { block }] of views.entries()) block.classList.toggle('active', i === panel.active);
}

/** Builds them anew from the report, so whoever changes its records calls `collect` before and this after. */
export function renderSections(): void {
  const report = shownReport();
  // A draft names sections by their place.
  if (!report || report.asm) panel.editing = false;
  ui.root.classList.toggle('editing', panel.editing);
  views = report?.sections.map(buildSection) ?? [];
  panel.active = clamp(panel.active, 0, Math.max(0, views.length - 1));
  const { scrollTop } = ui.sections;
  ui.sections.replaceChildren(...views.map(({ block }) => block));
  markActive();
  reportEvents.emit('sectionsDrawn');
  // Last, when the drafts have given the sections their heights.
  ui.sections.scrollTop = scrollTop;
}

export function renderTemplateName(): void {
  const template = shownTemplate();
  ui.templateName.textContent = template ? templateLabel(template) : T(templateLabel(template));
  reportEvents.emit('templateDrawn', template);
}

export const reveal = (element: Element | undefined): void =>
  element?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });

/**
 * `scroll` is off where the doctor points at the section: it would move away under the pointer. `chosen` is off where a
 * phrase found the section by itself.
 */
export function setActive(index: number, { quiet = false, scroll = true, chosen = true } = {}): void {
  const view = views[index];
  if (!view) return;
  Object.assign(panel, { active: index, chosen });
  markActive();
  if (scroll) reveal(view.block);
  if (!quiet) tell(`Раздел описания: ${quoted(view.title.textContent)}`);
}

/** What was last read of an element: typing changes one of them. */
const lastRead = new WeakMap<HTMLElement, { html: string; markup: Markup }>();

function markupIn(part: HTMLElement): Markup {
  const html = part.innerHTML;
  const last = lastRead.get(part);
  if (last?.html === html) return last.markup;
  const markup = cleanMarkup(part);
  lastRead.set(part, { html, markup });
  return markup;
}

export function collect(): void {
  const report = shownReport();
  if (!report) return;
  for (const [i, { title, said, tpl }] of views.entries()) {
    const section = report.sections[i]!;
    section.t = title.textContent?.replace(/\s+/g, ' ').trim() || section.t;
    section.said = markupIn(said);
    section.tpl = markupIn(tpl);
  }
  reportEvents.emit('collecting', report);
}

/** The first of the names that the report has, else the active section. */
export function sectionFor(names: readonly string[]): number {
  const sections = shownReport()?.sections ?? [];
  return names.map((name) => sectionIndex(sections, name)).find((index) => index >= 0) ?? panel.active;
}

export function confirmedContent(): ConfirmedContent | undefined {
  const ready = extensions.assistant?.ready();
  return ready ? { ...ready, section: sectionFor(ready.names) } : undefined;
}
