/** Columns that say one of a few words are as wide as the widest of them, whatever the language. */
import { T } from '../../i18n/language.ts';
import { byId } from '../../kit/dom.ts';
import { interfaceFont } from '../../kit/look/fonts.ts';
import { COLUMNS } from './columns.ts';
import { SEXES, SOURCES } from './naming.ts';

const WORDS = { sex: Object.values(SEXES), source: Object.values(SOURCES) };
/** A sorted column has an arrow after its name. */
const ARROW = ' ↑';
const AIR = 14;

export async function fitWordColumns(): Promise<void> {
  await interfaceFont;
  const table = byId('db-table');
  const context = document.createElement('canvas').getContext('2d')!;
  const { fontWeight, fontSize, fontFamily } = getComputedStyle(table.querySelector('th')!);
  context.font = `${fontWeight} ${fontSize} ${fontFamily}`;
  for (const { id, textContent } of COLUMNS) {
    if (!(id in WORDS)) continue;
    const texts = [T(textContent) + ARROW, ...WORDS[id as keyof typeof WORDS].map((word) => T(word))];
    const width = Math.max(...texts.map((text) => context.measureText(text).width));
    table.style.setProperty(`--${id}-width`, `${Math.ceil(width) + AIR}px`);
  }
}
