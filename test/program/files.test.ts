/*
 * Starts the whole program in test folders and checks what it writes to disk and what its windows
 * show. One test hands a zip archive over on the command line and reads the text of the viewer
 * that opens. The other prints from the database window and saves a document from the legal
 * window. Code for a page travels as a string through evaluate, and because windows load in their
 * own time, most checks poll under WAIT.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { encrypted, replaceText, writeZip } from '../zips.ts';
import { runProgram } from './runProgram.ts';

const WAIT = { timeout: WAIT_MS, interval: 50 };

test('an archive from the command line opens its one image, and one with a password says so', async () => {
  const source = testFolder();
  await writeStudy(join(source, 'study'), { patient: { name: 'Иванов^Иван' }, series: [{ slices: 1 }] });
  const [image] = readdirSync(join(source, 'study'), { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.dcm'),
  );
  // Only the first entry is an image. The last one is renamed so that its path climbs out of the
  // folder; both spellings are seven characters long, so no name length changes.
  const archive = await writeZip(
    join(source, 'study.zip'),
    { 'a/b/1.dcm': readFileSync(join(source, 'study', image!)), '__MACOSX/x': 'x', 'xx/evil.dcm': 'evil' },
    replaceText('xx/evil', '../evil'),
  );
  const locked = await writeZip(join(source, 'locked.zip'), { '1.dcm': 'x' }, encrypted);
  const { program, home } = await runProgram([archive]);
  await vi.waitFor(() => expect(program.windows.viewerTarget()?.loading).toBe(false), WAIT);
  const viewer = program.windows.viewerTarget()!;
  const text = () => viewer.evaluate('document.body.innerText');
  await vi.waitFor(async () => expect(await text()).toContain('1 изобр.'), WAIT);
  await vi.waitFor(async () => expect(await text()).toContain('Изобр. 1 / 1'), WAIT);
  const written = readdirSync(join(home, 'Documents'), { recursive: true, encoding: 'utf8' });
  expect(written.filter((name) => /evil|MACOSX/.test(name))).toEqual([]);

  // A locked archive yields an empty list, not an error, and the advice to the user arrives
  // separately on the page.
  expect(await viewer.evaluate(`api.expandPaths([${JSON.stringify(locked)}])`)).toEqual([]);
  await vi.waitFor(async () => expect(await text()).toContain('распакуйте его сами и откройте папку'), WAIT);
});

test('pages print, and legal documents are saved, without scripts and without leaving the program', async () => {
  const saved = testFolder();
  vi.stubEnv('OSTV_PRINT_PDF', join(saved, 'print.pdf'));
  vi.stubEnv('OSTV_LEGAL_SAVE', saved);
  const { program } = await runProgram();
  const database = program.windows.database!;
  await vi.waitFor(() => expect(database.loading).toBe(false), WAIT);
  // If the script ran, it would remove the body with its heading. The PDF would then hold no text
  // and no font, which is what the match on /Font detects.
  const page = '<h1>Снимки</h1><script>document.body.remove()</script>';
  expect(await database.evaluate(`api.print(${JSON.stringify(page)})`)).toBe(true);
  // Reading as latin1 maps each byte to one character, so a pattern can search binary data; the s
  // flag lets the dot cross line breaks.
  expect(readFileSync(join(saved, 'print.pdf'), 'latin1')).toMatch(/^%PDF.*\/Font/s);

  await database.evaluate(`api.legal.open('license')`);
  const legal = program.platform.windows().find(({ role }) => role === 'legal')!;
  await vi.waitFor(() => expect(legal.loading).toBe(false), WAIT);
  await legal.evaluate(`document.querySelector('a[href="download/license.pdf"]').click()`);
  await vi.waitFor(() => expect(existsSync(join(saved, 'license.pdf'))).toBe(true), WAIT);
  // The click on the link has to end in a saved file while the window stays on its page.
  expect(await legal.evaluate('location.pathname')).toBe('/legal/license.html');
});
