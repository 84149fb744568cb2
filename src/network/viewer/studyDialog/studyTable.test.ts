// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { study } from '../../../../test/pages/databaseList.ts';
import { startPacs } from '../../../database/arriving/tracking.ts';
import { listedStudy } from '../../../database/list/listedStudy.ts';
import { createStudyTable } from './studyTable.ts';

test('a study that lacks images is not called ready, and one that is loading can be stopped', () => {
  const stop = vi.fn();
  // The stop button's handler calls the global api, which jsdom does not provide.
  vi.stubGlobal('api', { pacs: { stop } });
  const table = createStudyTable({ sortBy: vi.fn(), select: vi.fn(), open: vi.fn() });
  // Must come before draw: a row reads its transfer status once, when it is built.
  startPacs('loading', { patient: 'Иванов', desc: '' });
  const studies = [study('whole'), study('partial', { partialFiles: true }), study('loading')].map(listedStudy);
  table.draw(studies, { key: 'date', dir: -1 }, '');
  const states = [...table.element.querySelectorAll('tbody td:last-child')].map(({ textContent }) => textContent);
  // The states come in the order of the studies given, since draw uses the sort just to mark a
  // header.
  expect(states).toEqual(['Готово', 'Часть файлов недоступна', expect.stringContaining('Загрузка')]);
  table.element.querySelector<HTMLElement>('.stop-transfer')!.click();
  expect(stop).toHaveBeenCalledWith('loading');
});
