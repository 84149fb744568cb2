/*
 * Drives saved reports, templates and packs through the page's API and compares what comes back.
 * Each test opens a rig of its own; several also read or write the files beneath it directly, to
 * see what was stored or to plant broken content. File dialogs are answered from queues that a
 * test fills beforehand.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openFakePage } from '../../../test/fakePage.ts';
import type { FakeWindow } from '../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../test/programRig.ts';
import type { ReportFile, ReportTemplate } from '../../base/records/report.ts';

const reportWith = (raw: string) => ({ sections: [], raw }) as unknown as ReportFile;
const template = (id: string) => ({ id, name: id, sections: [{ t: 'a', x: 'b' }] }) as ReportTemplate;

test('reports are saved in order, within their limit and their folder, and other windows hear of it', async () => {
  const { api, program, platform } = openProgramRig();
  const heard: string[] = [];
  openFakePage(program.windows.createViewer() as FakeWindow).api.report.onSaved((uid) => heard.push(uid));
  // A uid that climbs out of its folder and holds a space: both saves must still end in one file
  // within `reports`.
  const uid = '../1 2';
  // All three calls start without waiting for one another, so the load sees 'b' only if it queues
  // behind both saves.
  const [, , loaded] = await Promise.all([
    api.report.save(uid, reportWith('a')),
    api.report.save(uid, reportWith('b')),
    api.report.load(uid),
  ]);
  expect(loaded).toEqual(reportWith('b'));
  expect(readdirSync(join(platform.paths.userData, 'reports'))).toHaveLength(1);
  // The notices reach the other window in their own time, one for each of the two saves.
  await vi.waitFor(() => expect(heard).toEqual([uid, uid]));

  // The empty report takes 24 characters as JSON, which leaves 1,999,976 for the text. That many
  // fill the limit of 2,000,000 exactly and are accepted; one more is refused.
  const room = 2_000_000 - JSON.stringify(reportWith('')).length;
  expect(await api.report.save(uid, reportWith('x'.repeat(room)))).toBe(true);
  expect(await api.report.save(uid, reportWith('x'.repeat(room + 1)))).toBe(false);
  expect(await api.report.save('unknown', reportWith('a'))).toBe(false);
  await api.report.save(uid, null);
  expect(await api.report.load(uid)).toBe(null);
});

test('an own template that is deleted or saved anew stays for the reports that were begun with it', async () => {
  const { api } = openProgramRig();
  const own = (id: string, x: string) => ({
    id,
    group: 'g',
    name: id,
    user: true as const,
    sections: [{ t: 'Печень', x }],
  });
  await api.report.saveTemplates([own('1', 'a'), own('2', 'a')]);
  // Template 1 changes from a to b, so 1a becomes a former one. The next save drops template 2,
  // and 2a is put in front of it.
  await api.report.saveTemplates([own('1', 'b'), own('2', 'a')]);
  await api.report.saveTemplates([own('1', 'b')]);
  const former = (await api.report.formerTemplates()).map(({ id, sections }) => id + sections[0]!.x);
  expect(former).toEqual(['2a', '1a']);
});

test('an unreadable report or list of templates is kept aside, not saved over', async () => {
  const { api, platform } = openProgramRig();
  const { userData } = platform.paths;
  const asideIn = (folder: string) =>
    readFileSync(join(folder, readdirSync(folder).find((name) => name.includes('damaged'))!), 'utf8');
  mkdirSync(join(userData, 'reports'));
  // Cut off in the middle of a string, so it can't be parsed, yet «киста» stays recognisable in
  // the copy kept aside.
  writeFileSync(join(userData, 'reports/1.json'), '{"sections":[{"said":"киста');
  writeFileSync(join(userData, 'report-templates.json'), '[{"id":');

  // The caller learns that a report was set aside, which differs from the null of a report that is
  // not there.
  expect(await api.report.load('1')).toEqual({ setAside: true });
  await api.report.save('1', reportWith('new'));
  expect(asideIn(join(userData, 'reports'))).toContain('киста');
  expect((await api.report.templates()).some(({ user }) => user)).toBe(false);
  expect(asideIn(userData)).toBe('[{"id":');
});

test.runIf(process.platform === 'linux')(
  'a report that the disk fails to read for a moment is no damaged one',
  async () => {
    const { api, platform } = openProgramRig();
    const file = join(platform.paths.userData, 'reports/1.json');
    await api.report.save('1', reportWith('киста'));
    renameSync(file, `${file}.kept`);
    // Reading its beginning fails with EIO.
    symlinkSync('/proc/self/mem', file);
    const loaded = api.report.load('1');
    // The load is already under way when the rename puts the good file in the link's place after
    // 100 ms. It must therefore keep trying for that long, and must not set the file aside at the
    // first error.
    setTimeout(() => renameSync(`${file}.kept`, file), 100);
    expect(await loaded).toEqual(reportWith('киста'));
  },
);

test('own templates are cleaned and stand before the built-in ones', async () => {
  const { api } = openProgramRig();
  const builtIn = await api.report.templates();
  // The number among the aliases goes before the list is cut to eight: 1 and a to j leave a to h.
  // The blank hint, the unsuitable `k` and the unknown field disappear.
  const section = { t: 'a', x: 'b', k: 'other', hint: ' ', aliases: [1, ...'abcdefghij'], extra: 1 };
  const odd = { id: 'x', name: 'x', sections: Array(81).fill(section) };
  await api.report.saveTemplates([
    odd,
    null,
    { ...template('y'), name: '' },
    { ...template('z'), sections: [] },
  ] as never);
  // Of 81 sections 80 stay. The null, the template without a name and the one without sections are
  // dropped whole.
  const sections = Array(80).fill({ t: 'a', x: 'b', aliases: [...'abcdefgh'] });
  expect(await api.report.templates()).toEqual([{ ...odd, group: 'Свои шаблоны', user: true, sections }, ...builtIn]);
});

test('a pack comes back within its limits and tells what was beyond them; other files are refused', async () => {
  const { api, platform, root } = openProgramRig();
  const file = join(root, 'pack.json');
  const load = () => {
    // Every load takes one answer from the dialog's queue, so the file is pushed anew each time.
    platform.answers.openFiles.push([file]);
    return api.report.loadPack();
  };
  platform.answers.saveFile.push(file);
  const templates = Array.from({ length: 302 }, (_, i) => template(`t${i}`));
  // Eleven characters a line make 33,000, and they come back uncut. Of the 302 templates 300 are
  // kept, hence `skipped: 2`.
  const words = 'т два = Т2\n'.repeat(3000);
  await api.report.savePack({ templates, autotexts: Array(400).fill({ p: 'a', x: 'b' }), words });
  expect(await load()).toMatchObject({
    templates: { length: 300 },
    autotexts: { length: 400 },
    words,
    skipped: 2,
  });

  // A wrong marker, no object and broken JSON are refused for their content. The last is valid
  // JSON, since spaces may follow it, and is refused for its size alone.
  for (const content of [
    '{"quilloraReport":0}',
    'null',
    '{"quilloraReport":1',
    `{"quilloraReport":1}${' '.repeat(21e6)}`,
  ]) {
    writeFileSync(file, content);
    expect(await load()).toEqual({ error: 'bad-file' });
  }
  // With the right marker, wrong shapes are no error: an object with a `length` is not taken for a
  // list, and entries of no use vanish without being counted as skipped.
  writeFileSync(file, '{"quilloraReport":1,"templates":{"length":9},"autotexts":[null,{"p":{}}],"words":{}}');
  expect(await load()).toEqual({ templates: [], autotexts: [], words: '', skipped: 0 });
});
