/*
 * Times 200 keystrokes in the longest report template of the running viewer and sets their 95th
 * percentile against a constant. A study is loaded first, then the report is opened and the
 * template chosen, once for all rounds; each round types on in the same text.
 */
import { join } from 'node:path';
import templates from '../src/report/templates/templates.json';
import { writeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const LIMIT_MS = 8;

/**
 * Size is the length as JSON, so keys and quotes count along with the text.
 */
const size = (template: object) => JSON.stringify(template).length;
/**
 * Of two equally long templates the earlier one stays, as just a longer one replaces it.
 */
const longest = templates.reduce((most, template) => (size(template) > size(most) ? template : most));

/**
 * The row is found by its exact text, so the label must be put together as the list shows it.
 * Without a match `find` gives undefined and the click throws.
 */
const OPEN = `(async () => {
  await Report.toggle(true);
  document.querySelector('#report-template').click();
  const label = ${JSON.stringify(`${longest.group} · ${longest.name}`)};
  [...document.querySelectorAll('.rep-row')].find((row) => row.textContent === label).click();
})()`;

/** The edit, its listeners, the page's observers and the new layout. */
const TYPE = `(async () => {
  const said = document.querySelector('.active > .rep-said');
  said.closest('[contenteditable="true"]').focus();
  getSelection().collapse(said, 0);
  const times = [];
  for (let i = 0; i < 200; i++) {
    const start = performance.now();
    document.execCommand('insertText', false, i % 7 ? 'a' : ' ');
    await Promise.resolve();
    said.getBoundingClientRect();
    times.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  if (!said.textContent.includes('aaaaaa')) throw new Error('Nothing was typed');
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)];
})()`;

export default {
  name: `A keystroke in the longest report template, 95th percentile / ${LIMIT_MS} ms, half a frame`,
  aim: 1,
  rounds: 3,
  async prepare() {
    const folder = await workFolder();
    const { files } = await writeStudy(join(folder.path, 'study'), { series: [{ slices: 3 }] });
    const program = await startProgram(join(folder.path, 'user'));
    await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
    await program.evaluateInViewer(OPEN);
    return {
      program: async () => Number(await program.evaluateInViewer(TYPE)),
      plain: async () => LIMIT_MS,
      // The program has its user data in this folder, so it must have exited before the folder is
      // removed.
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
