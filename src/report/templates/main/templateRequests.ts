/** Templates, packs and Word forms, as the report panel asks for them. */
import { join } from 'node:path';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';
import { fieldsOf } from '../../main/cleanParts.ts';
import { inWordThread } from '../../main/wordThread.ts';
import { isDocx, openForms } from '../../word/main/forms.ts';
import { readPack, writePack } from './packFile.ts';
import { openTemplateStore } from './templateStore.ts';

const WORD = { filters: [{ name: 'Word', extensions: ['docx'] }] };
const PACK = { filters: [{ name: 'JSON', extensions: ['json'] }] };
const PACK_NAME = /* no-i18n */ 'Quillora шаблоны.json';

/**
 * Store, forms and the set of imported paths are made once here and shared by the handlers below,
 * so a path named by one import stays accepted in later requests.
 */
export function answerTemplateRequests(program: Program): void {
  const { bridge, platform, work } = program;
  const { dialogs, paths } = platform;
  const store = openTemplateStore(paths.userData);
  const forms = openForms(platform);
  /** The files that imports have named: a page gets no other one read. */
  const imported = new Set<unknown>();
  // The set is asked first: it holds just paths from import results, so isDocx never gets a value
  // that is no string.
  const isImported = (file: unknown): file is string => imported.has(file) && isDocx(file as string);

  bridge.handle('report.templates', () => store.list());
  bridge.handle('report.formerTemplates', () => store.former());
  bridge.handle('report.saveTemplates', async (_source, list) => {
    if (!Array.isArray(list)) return false;
    await work.track(store.saveOwn(list));
    return true;
  });

  // The environment variable takes the place of both dialogs; it may name a file or a folder,
  // since importTemplates looks at each path itself.
  async function chooseForImport(window: ProgramWindow, folder: unknown): Promise<string[] | null> {
    if (process.env.OSTV_REPORT_IMPORT) return [process.env.OSTV_REPORT_IMPORT];
    if (!folder) return dialogs.openFiles(window, WORD);
    const chosen = await dialogs.openFolder(window, {});
    return chosen ? [chosen] : null;
  }

  bridge.handle('report.importDocx', async ({ window }, folder) => {
    const chosen = await chooseForImport(window, folder);
    if (!chosen?.length) return null;
    const result = await inWordThread(platform, 'importTemplates', chosen);
    // Failed files are remembered too, because a document with no sections found is the one the
    // doctor then marks by hand.
    for (const { file } of [...result.items, ...result.failed]) imported.add(file);
    return result;
  });
  bridge.handle('report.paragraphsOf', (_source, file) =>
    isImported(file) ? inWordThread(platform, 'paragraphsToMark', file) : null,
  );
  // Reads the document anew with the doctor's marks, which are indexes into the list from
  // report.paragraphsOf: a start of 3 makes the fourth paragraph the first of the description. The
  // group is left empty, and a repeated name gets no number here.
  bridge.handle('report.parseAt', (_source, file, marks) =>
    isImported(file) ? inWordThread(platform, 'readTemplate', file, '', fieldsOf(marks)) : null,
  );

  // An undefined source asks the doctor, an object with copyOf takes the form of that id, and a
  // string must be an imported path.
  async function formSource(window: ProgramWindow, source: unknown): Promise<string | undefined> {
    if (source === undefined) return (await dialogs.openFiles(window, WORD))?.[0];
    const { copyOf } = fieldsOf(source);
    if (typeof copyOf === 'string') return forms.own(copyOf);
    return isImported(source) ? source : undefined;
  }

  bridge.handle('report.setForm', async ({ window }, id, source) => {
    if (typeof id !== 'string') return false;
    // Null has to be caught before formSource, which would find no file for it, and the form would
    // stay.
    if (source === null) return forms.clear(id).then(() => true);
    const file = await formSource(window, source);
    if (!file || !isDocx(file)) return false;
    // 'no-description' is truthy, so a caller must compare the answer with true.
    return (await work.track(forms.set(id, file))) || 'no-description';
  });
  bridge.handle('report.keptInForm', (_source, id) => (typeof id === 'string' ? forms.keptValues(id) : []));
  bridge.handle('report.hasForm', (_source, id) => typeof id === 'string' && forms.inForce(id) !== undefined);

  bridge.handle('report.savePack', async ({ window }, pack) => {
    const suggested = join(paths.documents, PACK_NAME);
    const file = process.env.OSTV_REPORT_PACK || (await dialogs.saveFile(window, { ...PACK, suggested }));
    if (!file) return null;
    await work.track(writePack(file, pack));
    return { file };
  });
  bridge.handle('report.loadPack', async ({ window }) => {
    const file = process.env.OSTV_REPORT_PACK || (await dialogs.openFiles(window, PACK))?.[0];
    // Null means that no file was chosen, the error that the chosen one is no pack. Nothing is
    // stored here: the content just goes back to the page.
    return file ? ((await readPack(file)) ?? { error: 'bad-file' as const }) : null;
  });
}
