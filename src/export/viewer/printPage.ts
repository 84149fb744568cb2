/** The printed A4 page, as one text that carries its pictures inside. */
import { T } from '../../i18n/language.ts';
import { esc } from '../../kit/dom.ts';
import type { PaperRoom } from '../pictures/pictureMarks.ts';

/**
 * Turns texts and picture addresses into one HTML document for the printer. The same page measures
 * feed both printRoom, which tells the caller how large a picture may be before it is drawn, and
 * the style sheet that lays the finished pictures out. Both take the number of columns from
 * columnsFor, so a change to the grid reaches the two together.
 */
export interface PrintedPage {
  /** Empty for a print without patient data. */
  name: string;
  id: string;
  study: string;
  pictures: { address: string; caption: string }[];
  note: string;
}

/**
 * In millimetres, like GAP and HIGHEST below: the style sheet adds the unit.
 */
const PAGE = { width: 210, margin: 12 };
const GAP = 5;
/** A tall picture is kept low enough to share the first page with the header. */
const HIGHEST = 235;

const columnsFor = (pictures: number) => (pictures > 1 ? 2 : 1);

/** For each of so many pictures. */
export function printRoom(pictures: number): PaperRoom {
  // One picture gets 210 - 2 × 12 = 186 mm. From two on there are two columns with one gap between
  // them, so each gets (186 - 5) / 2 = 90.5 mm.
  const columns = columnsFor(pictures);
  return { width: (PAGE.width - 2 * PAGE.margin - (columns - 1) * GAP) / columns, height: HIGHEST };
}

const STYLE = `
@page { size: A4; margin: ${PAGE.margin}mm; }
body { margin: 0; color: #000; font: 10pt/1.35 system-ui, sans-serif; overflow-wrap: anywhere; }
header { display: flex; justify-content: space-between; gap: 8mm; margin-bottom: 5mm; padding-bottom: 2mm; border-bottom: 0.5pt solid #888; }
header span:last-child { text-align: right; }
main { display: grid; grid-template-columns: repeat(var(--columns), minmax(0, 1fr)); gap: ${GAP}mm; }
figure { margin: 0; break-inside: avoid; }
img { display: block; width: 100%; max-height: ${HIGHEST}mm; object-fit: contain; }
figcaption { margin-top: 1mm; font-size: 8.5pt; }
.note { margin-top: 5mm; padding-top: 3mm; border-top: 0.5pt solid #888; white-space: pre-wrap; }
footer { margin-top: 5mm; color: #666; font-size: 7.5pt; }`;

/**
 * Each text and address passes through esc before it enters the markup. An empty id drops its
 * label as well, and an empty note drops the whole block with its rule.
 */
export function printPage({ name, id, study, pictures, note }: PrintedPage): string {
  const figures = pictures.map(
    ({ address, caption }) => `<figure><img src="${esc(address)}"><figcaption>${esc(caption)}</figcaption></figure>`,
  );
  return `<!doctype html>
<html><head><meta charset="utf-8"><title>Quillora</title><style>${STYLE}</style></head><body>
<header><span><b>${esc(name)}</b>${id ? ` · ID ${esc(id)}` : ''}</span><span>${esc(study)}</span></header>
<main style="--columns: ${columnsFor(pictures.length)}">${figures.join('')}</main>
${note ? `<div class="note">${esc(note)}</div>` : ''}
<footer>${esc(T('Напечатано в Quillora'))}</footer>
</body></html>`;
}
