/*
 * Asks the started program, through its page, for a local draft on an abdomen text and expects the
 * spleen index worked out from it: 12 × 5 × 4 = 240.
 */
import { expect, test } from 'vitest';
import { ABDOMEN, requestFor } from '../drafting.ts';
import { startViewer } from './viewerPage.ts';

test('the built program finds its knowledge base and drafts for a viewer', async () => {
  const viewer = await startViewer({ series: [{ slices: 1, rows: 16, cols: 16 }] });
  const request = { ...requestFor(ABDOMEN, 'Селезёнка 12 на 5 на 4 см. Посчитай индекс селезёнки.'), local: true };
  const draft = await viewer.page.evaluate(`api.report.aiDraft(${JSON.stringify(request)})`);
  expect(draft).toMatchObject({ local: true, ext: { spleenIndex: { line: 'Селезёночный индекс 240 см³.' } } });
});
