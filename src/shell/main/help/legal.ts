/*
 * Shows one legal window, reused for each document, and saves documents through its links. Scripts
 * and the bridge are off there, so a click on a download link reaches the program only as a
 * navigation: `mayNavigate` recognises it, starts `save` and refuses the move. `save` then copies
 * the ready form for the act or prints the page through a hidden window for the others.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ADDRESSES } from '../../../base/records/addresses.ts';
import type { LegalDocument } from '../../../base/records/program.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { failureText } from '../files/failureText.ts';
import { replaceFile } from '../files/replaceFile.ts';
import { pageLoaded } from '../output/printing.ts';
import type { Program } from '../program.ts';
import { isPageAt } from './ownPages.ts';

/** How each document is saved. The act is a Russian form; the others are there in every language. */
// no-i18n
const DOCUMENTS: Record<LegalDocument, { kind: 'pdf' | 'docx'; name: string }> = {
  license: { kind: 'pdf', name: 'Quillora Лицензионный договор' },
  privacy: { kind: 'pdf', name: 'Quillora Политика конфиденциальности' },
  act: { kind: 'docx', name: 'Quillora Акт о предоставлении права использования' },
};
const FILTERS = {
  pdf: { name: 'PDF', extensions: ['pdf'] },
  docx: { name: 'Word', extensions: ['docx'] },
};
/** The documents' links for saving, beside each language's pages; nothing lies there. */
const DOWNLOAD = /(\/legal\/(?:en\/|ka\/)?)download\/(license|privacy|act)\.(pdf|docx)$/;

/** Shows the legal documents in a window of their own and saves them for the doctor. */
export function createLegal(program: Program): (document: unknown) => void {
  const { platform, language } = program;
  let window: ProgramWindow | null = null;

  function mayNavigate(address: string): boolean {
    // "/legal/en/download/privacy.pdf" gives the folder "/legal/en/", "privacy" and "pdf", so the
    // page to print is "/legal/en/privacy.html". Without a match all three are undefined.
    const [, folder, document, kind] = DOWNLOAD.exec(address) ?? [];
    if (document) {
      void save(document as LegalDocument, kind as 'pdf' | 'docx', `${folder}${document}.html`);
      return false;
    }
    if (isPageAt(address, '/legal/')) return true;
    if (address.startsWith(ADDRESSES.site) || address === ADDRESSES.mail) platform.openAddress(address);
    return false;
  }

  async function save(document: LegalDocument, kind: 'pdf' | 'docx', page: string): Promise<void> {
    // The pattern lets any document pair with either ending; "act.pdf" matches it but stops here.
    if (kind !== DOCUMENTS[document].kind) return;
    const testFolder = platform.installed ? undefined : process.env.OSTV_LEGAL_SAVE;
    try {
      const target = testFolder
        ? join(testFolder, `${document}.${kind}`)
        : await platform.dialogs.saveFile(window, {
            suggested: join(platform.paths.downloads, `${DOCUMENTS[document].name}.${kind}`),
            filters: [FILTERS[kind]],
          });
      if (!target) return;
      const form = join(platform.paths.resources, 'pages/legal/files/act.docx');
      // The bytes are complete before `replaceFile` is called, so a failed read or print doesn't
      // touch the target.
      await replaceFile(target, await (kind === 'docx' ? readFile(form) : printToPdf(page)));
      if (!testFolder) platform.revealFile(target);
    } catch (error) {
      await platform.dialogs.message(window, {
        kind: 'warning',
        message: language.T('Не удалось сохранить файл.'),
        detail: language.T(failureText(error)),
        buttons: ['OK'],
        defaultButton: 0,
        cancelButton: 0,
      });
    }
  }

  function openWindow(page: string, options: { role: 'legal' | 'print'; show: boolean }): ProgramWindow {
    return platform.createWindow({
      ...options,
      page,
      title: 'Quillora',
      width: 900,
      height: 860,
      background: '#171719',
      bridge: false,
      scripts: false,
      mayNavigate: options.role === 'legal' ? mayNavigate : undefined,
    });
  }

  async function printToPdf(page: string): Promise<Uint8Array> {
    const hidden = openWindow(page, { role: 'print', show: false });
    try {
      await pageLoaded(hidden);
      return await hidden.toPdf({ backgrounds: false });
    } finally {
      // Runs after a failed load or print too; otherwise an invisible window would stay behind.
      hidden.destroy();
    }
  }

  return (document) => {
    // `hasOwn` keeps out inherited names such as "toString", which a plain lookup would find.
    if (typeof document !== 'string' || !Object.hasOwn(DOCUMENTS, document)) return;
    // With the language "en", "privacy" opens "/legal/en/privacy.html", but "act" opens
    // "/legal/act.html".
    const isRussian = document === 'act' || language.code === 'ru';
    const page = `/legal/${isRussian ? '' : `${language.code}/`}${document}.html`;
    if (window) {
      window.load(page);
      if (window.minimised) window.restore();
      window.show();
      window.focus();
      return;
    }
    const created = openWindow(page, { role: 'legal', show: true });
    // Without this the next request would load its page into a closed window.
    created.on('closed', () => {
      window = null;
    });
    window = created;
  };
}
