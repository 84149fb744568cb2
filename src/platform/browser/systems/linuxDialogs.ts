import { homedir } from 'node:os';
import { join } from 'node:path';
import type { FileFilter, MessageBox } from '../../types.ts';
import { MissingTool, runTool, type ToolResult } from './runTool.ts';
import type { FileQuestion, SystemDialogs } from './tools.ts';

/** Not cancelled but failed: without a display the tools end with the same code as after "Cancel". */
const FAILED = /cannot open display|could not connect to display|failed to open display/i;

/**
 * The tools turn texts and paths into the locale's characters. Outside a UTF-8 locale they would refuse Cyrillic
 * texts and give paths with question marks, so the characters are always UTF-8; the language stays the user's.
 */
function toolEnvironment(): NodeJS.ProcessEnv {
  const { LC_ALL, ...env } = process.env;
  return { ...env, ...(LC_ALL && { LANG: LC_ALL }), LC_CTYPE: 'C.UTF-8' };
}

async function runDialog(name: string, args: string[], signal: AbortSignal): Promise<ToolResult> {
  const result = await runTool(name, args, { env: toolEnvironment(), signal });
  if (signal.aborted) return { ...result, code: 1, output: '' };
  if (![0, 1, 2].includes(result.code ?? -1) || FAILED.test(result.errors))
    throw new Error(`${name} could not show the dialog: ${result.errors || `it ended with code ${result.code}`}`);
  return result;
}

const optional = (option: string, value: string | undefined) => (value ? [`${option}=${value}`] : []);

/** Without a title the tools show their own names. */
const titled = (title = 'Quillora') => [`--title=${title}`];

/** The tools compare patterns letter by letter, and disks hold "SCAN.PDF" as well. */
const patterns = (filter: FileFilter) =>
  filter.extensions.flatMap((name) => (name === '*' ? ['*'] : [`*.${name}`, `*.${name.toUpperCase()}`])).join(' ');

/** One line break ends the output; the path itself may hold others. */
const pathIn = ({ code, output }: ToolResult) => (code === 0 && output ? output.replace(/\n$/, '') : null);

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '\\': '&#92;' };
const escaped = (text: string) => text.replace(/[&<>\\]/g, (character) => ENTITIES[character]!);

const zenity: SystemDialogs = {
  async openFolder({ title, folder }, signal) {
    const args = ['--file-selection', '--directory', ...titled(title), ...optional('--filename', folder)];
    return pathIn(await runDialog('zenity', args, signal));
  },

  async openFiles({ title, filters = [], folder }, signal) {
    const args = [
      '--file-selection',
      '--multiple',
      // Between full paths this makes three slashes, which no path holds; any other separator might be in a name.
      '--separator=//',
      ...titled(title),
      ...optional('--filename', folder && `${folder}/`),
      ...filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter)}`),
    ];
    return pathIn(await runDialog('zenity', args, signal))?.split(/\/\/(?=\/)/) ?? null;
  },

  async saveFile({ title, suggested, filters = [] }, signal) {
    const args = [
      '--file-selection',
      '--save',
      '--confirm-overwrite',
      `--filename=${suggested}`,
      ...titled(title),
      ...filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter)}`),
    ];
    return pathIn(await runDialog('zenity', args, signal));
  },

  async message(box, signal) {
    const text = `<b>${escaped(box.message)}</b>${box.detail ? `\n\n${escaped(box.detail)}` : ''}`;
    const common = [...titled(), `--text=${text}`, '--width=420'];
    if (box.buttons.length < 2) {
      await runDialog('zenity', [box.kind === 'warning' ? '--warning' : '--info', ...common, ...okLabel(box)], signal);
      return 0;
    }
    const { accept, refuse, others } = buttonRoles(box);
    const { code, output } = await runDialog(
      'zenity',
      [
        '--question',
        ...common,
        `--ok-label=${box.buttons[accept]}`,
        `--cancel-label=${box.buttons[refuse]}`,
        ...others.map((index) => `--extra-button=${box.buttons[index]}`),
        ...(box.defaultButton === refuse ? ['--default-cancel'] : []),
      ],
      signal,
    );
    if (code === 0) return accept;
    return others.find((index) => output === `${box.buttons[index]}\n`) ?? refuse;
  },
};

const okLabel = (box: MessageBox) => optional('--ok-label', box.buttons[0]);

/** `accept` is the button of Enter, or the first other one when Enter cancels. */
function buttonRoles(box: MessageBox) {
  const refuse = box.cancelButton;
  const indices = box.buttons.map((_, index) => index).filter((index) => index !== refuse);
  const accept = box.defaultButton === refuse ? indices[0]! : box.defaultButton;
  return { accept, refuse, others: indices.filter((index) => index !== accept) };
}

const kdialogFilters = (filters: FileFilter[] = []) =>
  filters.length ? [filters.map((filter) => `${filter.name} (${patterns(filter)})`).join('\n')] : [];

const kdialog: SystemDialogs = {
  async openFolder({ title, folder = '.' }, signal) {
    return pathIn(await runDialog('kdialog', [...titled(title), '--getexistingdirectory', folder], signal));
  },

  async openFiles({ title, filters, folder = '.' }, signal) {
    const options = [...titled(title), '--multiple', '--separate-output'];
    const args = [...options, '--getopenfilename', folder, ...kdialogFilters(filters)];
    return pathIn(await runDialog('kdialog', args, signal))?.split(/\n(?=\/)/) ?? null;
  },

  async saveFile({ title, suggested, filters }, signal) {
    const args = [...titled(title), '--getsavefilename', suggested, ...kdialogFilters(filters)];
    return pathIn(await runDialog('kdialog', args, signal));
  },

  async message(box, signal) {
    // It reads a backslash and the letter after it as one character.
    const text = [box.message, box.detail].filter(Boolean).join('\n\n').replaceAll('\\', '\\\\');
    if (box.buttons.length < 2) {
      await runDialog('kdialog', [...titled(), box.kind === 'warning' ? '--sorry' : '--msgbox', text], signal);
      return 0;
    }
    const { accept, refuse, others } = buttonRoles(box);
    const kind = `--${box.kind === 'warning' ? 'warning' : ''}yesno${others.length ? 'cancel' : ''}`;
    // In the order of the tool's codes: 0, 1 and 2. The last one also stands for a closed box.
    const answers = [accept, ...others, refuse];
    const labels = ['--yes-label', '--no-label', '--cancel-label'];
    const named = answers.flatMap((index, place) => [labels[place]!, box.buttons[index]!]);
    const { code } = await runDialog('kdialog', [...titled(), ...named, kind, text], signal);
    return answers[code!] ?? refuse;
  },
};

/** Zenity, or kdialog where it is missing. */
async function withTool<T>(ask: (tool: SystemDialogs) => Promise<T>): Promise<T> {
  for (const tool of [zenity, kdialog]) {
    try {
      return await ask(tool);
    } catch (error) {
      if (!(error instanceof MissingTool)) throw error;
    }
  }
  throw new Error('The system has no tool that shows dialogs: install zenity or kdialog.');
}

/** By themselves the tools start with files that were used lately, of which there are none. */
const startingSomewhere = (question: FileQuestion) => ({
  ...question,
  folder: question.folder ?? join(homedir(), '/'),
});

export const linuxDialogs: SystemDialogs = {
  openFolder: (question, signal) => withTool((tool) => tool.openFolder(startingSomewhere(question), signal)),
  openFiles: (question, signal) => withTool((tool) => tool.openFiles(startingSomewhere(question), signal)),
  saveFile: (question, signal) => withTool((tool) => tool.saveFile(question, signal)),
  message: (box, signal) => withTool((tool) => tool.message(box, signal)),
};
