/*
 * Runs DICOM traffic between the program and a partner on the same machine, starting from an empty
 * database in both tests. In the first the program receives: a study written to a test folder is
 * sent to the port that was just switched on. In the second it asks: a scripted PACS answers its
 * search, and the node is entered through the form and saved before the search tab is used. The
 * waits for status text keep the steps in order.
 */
import { test } from 'vitest';
import { COMMAND } from '../../src/network/main/dimse/command.ts';
import { scu } from '../../test/network/dcmtk.ts';
import { freePort } from '../../test/network/freePort.ts';
import { scriptedPacs } from '../../test/network/scriptedPacs.ts';
import { testFolder } from '../../test/programRig.ts';
import { writeStudy } from '../../test/studies/study.ts';
import { emptyDatabase, listedStudy, waitForText } from './database.ts';
import { picture } from './picture.ts';

test('the receiver has taken a study', async () => {
  const { page } = await emptyDatabase();
  const port = await freePort();
  const study = listedStudy('Образцова^Анна^Сергеевна', 'MR-0412', '19640318', '20250414');
  const { files } = await writeStudy(testFolder(), study);
  await page.click('#b-net');
  await waitForText(page, '#net-state', 'Приём выключен');
  await page.locator('#net-port').fill(`${port}`);
  await page.click('#net-enabled');
  await waitForText(page, '#net-state', 'Приём работает');
  // Sent only after the state line reports a running receiver; before that nothing need be
  // listening on the port.
  await scu('storescu', port, [], files);
  await waitForText(page, '#net-state', `принято за сеанс: ${files.length}`);
  await waitForText(page, '#net-inbox', 'Образцова');
  await picture(page, '38-receiver', '#receiver-dialog');
});

test('a PACS is added and searched', async () => {
  const { page } = await emptyDatabase();
  const node = await scriptedPacs(async ({ field, match }) => {
    // Only the find command gets matches; for other commands the script returns undefined.
    if (field !== COMMAND.find) return undefined;
    const patient = { patientName: 'Образцова^Анна^Сергеевна', patientId: 'MR-0412', birth: '19640318' };
    const studies = [
      ['20250414', 'МРТ головного мозга', '105'],
      ['20241002', 'МРТ головного мозга', '98'],
      ['20230221', 'МРТ шейного отдела', '64'],
    ] as const;
    // One match for each row, with a UID made from the date, such as 1.2.20250414. The three rows
    // give the count of 3 awaited below.
    for (const [studyDate, studyDescription, imagesInStudy] of studies) {
      const study = { studyUid: `1.2.${studyDate}`, studyDate, studyDescription, imagesInStudy };
      await match({ ...patient, ...study, modalitiesInStudy: 'MR' });
    }
    return undefined;
  });
  await page.click('#b-pacs');
  await page.waitForSelector('#pn-name:focus');
  const fields = { name: 'Архив клиники', ae: 'ARCHIVE', host: node.host, port: `${node.port}` };
  // The keys double as the ends of the field ids: ae fills #pn-ae.
  for (const [field, text] of Object.entries(fields)) await page.locator(`#pn-${field}`).fill(text);
  await page.click('#pn-method [value="C-Get"]');
  await picture(page, '38-node', '#pacs-dialog');
  await page.click('#pn-save');
  await waitForText(page, '#pacs-node-list', 'ARCHIVE');
  await page.click('#pacs-tabs [value="find"]');
  // The line break is typed as the Enter key.
  await page.type('#pq-name', 'Образцова\n');
  await waitForText(page, '#pq-status', 'Найдено исследований: 3');
  await picture(page, '38-search', '#pacs-dialog');
});
