import type { ProgramWindow } from '../types.ts';
import type { Devtools } from './devtools.ts';
import { callApart } from './pageServices.ts';
import { asShellWindow } from './windowInUse.ts';

const A4_INCHES = { paperWidth: 8.27, paperHeight: 11.69 };

/**
 * Waits while the print dialog is open. The page is laid out for paper only once the doctor has pressed "Print", and
 * that tells a printed page from a cancelled dialog; what the printer makes of it remains unknown.
 */
const PRINT = `function () {
  const colours = new CSSStyleSheet();
  colours.replaceSync('* { print-color-adjust: exact !important; }');
  const paper = matchMedia('print');
  let printed = false;
  paper.onchange = () => { printed ||= paper.matches; };
  document.adoptedStyleSheets.push(colours);
  try {
    print();
  } finally {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== colours);
  }
  return printed;
}`;

/** The colour that a window shows before its page would be painted into the margins of the paper. */
async function devtoolsForPaper(window: ProgramWindow): Promise<Devtools> {
  const devtools = await asShellWindow(window).devtools;
  await devtools.send('Emulation.setDefaultBackgroundColorOverride', {});
  return devtools;
}

export function createPrinting() {
  return {
    /** A page that names a paper size or direction of its own (a wide A4) gets it. */
    async toPdf(window: ProgramWindow, { backgrounds }: { backgrounds: boolean }): Promise<Uint8Array> {
      const devtools = await devtoolsForPaper(window);
      const { data } = await devtools.send('Page.printToPDF', {
        ...A4_INCHES,
        printBackground: backgrounds,
        preferCSSPageSize: true,
      });
      return Buffer.from(data, 'base64');
    },

    async print(window: ProgramWindow): Promise<boolean> {
      return (await callApart(await devtoolsForPaper(window), PRINT)) as boolean;
    },
  };
}
