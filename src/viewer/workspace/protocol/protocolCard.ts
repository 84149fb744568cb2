/*
 * Reads the scan parameters of a series through the api and shows them on a card over the viewer,
 * grouped into sections that can be copied as text. One card at most is kept, in a module variable
 * next to a request counter; closing removes the card and also moves the counter on, so that an
 * answer still under way is dropped. A failed read becomes an error value, which the card shows in
 * place of the sections. startProtocolCard adds the closing by Escape and on a change of study.
 */
import './protocolCard.css';
import type { ProtocolRow, Unreadable } from '../../../base/records/headers.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { shownDescription } from '../../display/names.ts';
import { onOtherStudy } from '../../display/shown.ts';
import type { Viewport } from '../../display/viewport.ts';
import { showTags } from '../showTags.ts';

let card: HTMLElement | null = null;
/** Only the answer to the last request is shown. */
let requests = 0;

function close(): void {
  // Makes a read that is still waiting stale, so that its card does not appear after the closing.
  requests++;
  card?.remove();
  card = null;
}

/** Shows the scan's parameters on a card over the viewer. */
export async function showProtocol(viewport: Viewport | null): Promise<void> {
  const series = viewport?.series;
  if (!series) return;
  // Of two quick requests, 1 and 2, the answer to the first finds the counter at 2 and is dropped,
  // whichever comes back sooner.
  const request = ++requests;
  const answer = await read(series, fileOf(viewport, series));
  if (request !== requests) return;
  // The former card stays in sight until the new answer is there.
  close();
  const rows = Array.isArray(answer) ? answer : [];
  const toTags = () => {
    close();
    showTags(viewport);
  };
  card = build(
    { desc: shownDescription(series), number: series.number },
    sectionsOf(rows),
    problemOf(answer),
    close,
    toTags,
  );
  document.body.append(card);
}

export function startProtocolCard(): void {
  onOtherStudy(close);
  addEventListener(
    'keydown',
    (event) => {
      // An open dialog has the first claim on Escape; the card waits for the next press.
      if (event.key !== 'Escape' || !card || document.querySelector('dialog[open]')) return;
      // Together with the capture phase asked for below, this keeps the key from handlers further
      // down, so that one press closes the card and nothing else.
      event.stopImmediatePropagation();
      event.preventDefault();
      close();
    },
    true,
  );
}

/** Of a resliced series the middle image speaks. */
function fileOf({ image, orientation }: Viewport, { images }: SeriesRecord): string {
  // In the native plane the shown image has a file of its own. Otherwise the middle one is taken:
  // index 2 of 5 images. A series without images gives an empty path.
  const own = orientation === 'native' ? image?.filePath : undefined;
  return own || (images[Math.floor(images.length / 2)]?.filePath ?? '');
}

async function read(series: SeriesRecord, file: string): Promise<ProtocolRow[] | Unreadable | null> {
  // The b-values are gathered over all series of the group, while the number of slices sent along
  // is that of this series alone.
  const images = (series.bGroup ?? [series]).flatMap((member) => member.images);
  const bValues = [...new Set(images.map(({ bValue }) => bValue))].filter(Number.isFinite) as number[];
  // Needs the comparison, since a plain sort goes by text and would put 1000 before 50.
  bValues.sort((a, b) => a - b);
  try {
    return await api.dicomProtocol(file, {
      slices: series.images.length,
      bValues: bValues.length > 1 ? bValues : [],
    });
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) };
  }
}

/**
 * Built for every answer, but the card shows it only when there are no sections. An empty list or
 * null gives the sentence without a cause.
 */
function problemOf(answer: ProtocolRow[] | Unreadable | null): string {
  const error = answer && 'error' in answer ? `: ${answer.error}` : '';
  return `Не удалось прочитать параметры${error}.`;
}

/** Runs of rows that belong together. */
function sectionsOf(rows: ProtocolRow[]): ProtocolRow[][] {
  const sections: ProtocolRow[][] = [];
  for (const row of rows) {
    // Compares with the last section only, so the order of the rows is kept: sections A, A, B, A
    // make three groups, not two.
    if (sections.at(-1)?.[0]?.section === row.section) sections.at(-1)!.push(row);
    else sections.push([row]);
  }
  return sections;
}

function build(
  { desc, number }: Pick<SeriesRecord, 'desc' | 'number'>,
  sections: ProtocolRow[][],
  problem: string,
  close: () => void,
  toTags: () => void,
): HTMLElement {
  const copy = el('button', { type: 'button', className: 'button' }, 'Скопировать');
  copy.onclick = async () => {
    await api.net.copy(plainText(desc, number, sections));
    copy.textContent = 'Скопировано';
  };
  const closing = el(
    'button',
    { type: 'button', className: 'button plain close', title: 'Закрыть (Esc)', onclick: close },
    '✕',
  );
  const title = el(
    'h2',
    {},
    'Протокол: ',
    desc ? el('span', { className: 'no-i18n' }, desc) : 'серия',
    ` · серия ${number}`,
  );
  const card = el(
    'section',
    { className: 'card protocol-card', role: 'dialog' },
    el('header', {}, title, closing),
    el(
      'div',
      { className: 'sections' },
      ...(sections.length ? sections.map(sectionTable) : [el('p', { className: 'quiet' }, problem)]),
    ),
    el(
      'footer',
      {},
      copy,
      el('button', { type: 'button', className: 'button', onclick: toTags }, 'Все теги DICOM (⌘I)'),
    ),
  );
  const backdrop = el('div', { className: 'protocol-backdrop' }, card);
  backdrop.onclick = ({ target }) => {
    // Clicks inside the card bubble up to here as well; only one on the backdrop itself closes the
    // card.
    if (target === backdrop) close();
  };
  return backdrop;
}

function sectionTable(rows: ProtocolRow[]): HTMLElement {
  // A recorded value is marked to be left untranslated, as it stands in the file.
  const lines = rows.map(({ label, value, recorded }) =>
    el('tr', {}, el('th', { scope: 'row' }, label), el('td', { className: recorded ? 'no-i18n' : '' }, value)),
  );
  return el('section', {}, el('h3', {}, rows[0]!.section), el('table', { className: 'selectable' }, ...lines));
}

function plainText(desc: string, number: number, sections: ProtocolRow[][]): string {
  const line = ({ label, value, recorded }: ProtocolRow) => `${T(label)}: ${recorded ? value : T(value)}`;
  // The empty first item puts a blank line before each section. Labels and headings are translated
  // for the copy, recorded values are not.
  const blocks = sections.map((rows) => ['', T(rows[0]!.section), ...rows.map(line)].join('\n'));
  return [`${desc} ${T(`(серия ${number})`)}`, ...blocks].join('\n');
}
