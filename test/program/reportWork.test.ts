/**
 * Random work on a report: each sentence that was said or typed, and not taken back, stands in it once and whole.
 * `SEQUENCES=1000 FROM=1` lets more of it happen, a second each.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { openReport } from './openReport.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

/** Sentences that speak for themselves, and what is said of an organ a breath after its name. */
const STUDIES = [
  {
    description: 'Abdomen',
    sentences: [
      'печень не увеличена',
      'в седьмом сегменте печени гемангиома 20 мм',
      'холедох 6 мм',
      'селезенка не увеличена',
      'в правой почке киста 12 мм',
      'надпочечники не утолщены',
      'забрюшинные лимфоузлы до 8 мм',
      'в малом тазу свободная жидкость',
    ],
    named: ['аорта · расширена до 32 мм', 'поджелудочная железа · однородная'],
  },
  {
    description: 'L-Spine',
    sentences: [
      'лордоз сглажен',
      'на уровне L4-L5 протрузия диска 3 мм',
      'в теле L3 гемангиома 14 мм',
      'позвоночный канал не сужен',
      'конус спинного мозга на уровне L1',
      'в крестце киста 9 мм',
    ],
    named: ['желтые связки · утолщены до 6 мм'],
  },
];

interface Sentence {
  text: string;
  /** Said a breath before; the title of the section may say it already. */
  name?: string;
}

const plain = (text: string) =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[^а-яa-z0-9]+/g, ' ')
    .trim();
/** With a bar where a clause ends. */
const clausesOf = (text: string) =>
  text
    .split(/[.,;:!?\n]+/)
    .map(plain)
    .filter(Boolean);
const barred = (text: string) => ` | ${clausesOf(text).join(' | ')} | `;

/** What is wrong with the texts, if anything. */
function faultOf(texts: readonly string[], expected: readonly Sentence[]): string {
  const left = texts.map(barred);
  for (const { text, name } of expected.toSorted((a, b) => b.text.length - a.text.length)) {
    const forms = name ? [`${name} ${text}`, text] : [text];
    const found = left.flatMap((one, i) =>
      forms.filter((form) => one.includes(` | ${form} | `)).map((form) => [i, form]),
    );
    const [at, form] = found[0] ?? [];
    if (at === undefined) return `not whole: «${text}»`;
    left[+at] = left[+at]!.replace(` | ${form} | `, ' | ');
  }
  const rest = left.map(plain).filter(Boolean);
  return rest.length ? `said once or not at all: «${rest.join(' / ')}»` : '';
}

/** The same numbers for the same seed. */
function randomOf(seed: number): () => number {
  let state = seed * 2654435761;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const saidTexts = (viewer: ViewerPage) =>
  viewer.run(() =>
    [...document.querySelectorAll('.rep-section > .rep-said')].map((part) => {
      const text = part.cloneNode(true) as HTMLElement;
      for (const line of text.querySelectorAll('br')) line.replaceWith('\n');
      return text.textContent ?? '';
    }),
  );

/** The middle of a word of the doctor's own text, or the gap behind it. */
const placeOf = (viewer: ViewerPage, section: number, word: string, inGap: boolean) =>
  viewer.run(
    (_, index, wanted, behind): [number, number] => {
      const part = document.querySelectorAll('.rep-section > .rep-said')[index]!;
      part.scrollIntoView({ block: 'center' });
      const walker = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
      const range = document.createRange();
      while (walker.nextNode()) {
        const { data } = walker.currentNode as Text;
        const at = data.toLowerCase().replaceAll('ё', 'е').indexOf(wanted);
        if (at < 0) continue;
        range.setStart(walker.currentNode, at);
        range.setEnd(walker.currentNode, at + wanted.length);
        break;
      }
      const { left, right, top, height } = range.getBoundingClientRect();
      return [behind ? right - 0.5 : (left + right) / 2, top + height / 2];
    },
    section,
    word,
    inGap,
  );

/** One report's random work; gives what went wrong, with the steps that led there. */
async function work(viewer: ViewerPage, seed: number): Promise<string> {
  const { page } = viewer;
  const random = randomOf(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const say = (phrase: string) => viewer.run(({ Report }, one) => Report.heard(one), phrase);
  const { sentences, named } = STUDIES[seed % STUDIES.length]!;
  const unsaid = sentences.toSorted(() => random() - 0.5);
  const names = [...named];
  let expected: Sentence[] = [];
  let texts = await saidTexts(viewer);
  const done = [{ texts, expected }];

  const click = async (selector: string, section: number) => {
    const part = (await page.$$(`.rep-section > ${selector}`))[section]!;
    await part.evaluate((element) => element.scrollIntoView({ block: 'center' }));
    await part.click();
  };
  /** A word within a sentence. Short ones stand in others, too. */
  const someWord = () => {
    const places = texts.flatMap((text, section) =>
      clausesOf(text).flatMap((clause) => {
        const sentence = expected.find(({ text, name }) => [text, `${name} ${text}`].includes(clause));
        const words = clause.split(' ').slice(0, -1);
        return sentence
          ? words.filter((word) => word.length > 4).map((word) => ({ section, clause, sentence, word }))
          : [];
      }),
    );
    return places.length ? pick(places.filter(({ word }) => texts.join(' ').split(word).length === 2)) : undefined;
  };
  const rewrite = ({ sentence, clause, word }: NonNullable<ReturnType<typeof someWord>>, by: string) => {
    expected = expected.map((one) => (one === sentence ? { text: clause.replace(word, by) } : one));
  };

  const steps: Record<string, () => Promise<string | undefined>> = {
    async say() {
      const text = unsaid.pop();
      if (!text) return undefined;
      await say(text);
      expected = [...expected, { text: plain(text) }];
      return `«${text}»`;
    },
    async name() {
      const [name, text] = names.pop()?.split(' · ') ?? [];
      if (!name || !text) return undefined;
      await say(name);
      await say(text);
      expected = [...expected, { text: plain(text), name: plain(name) }];
      return `«${name}» «${text}»`;
    },
    async turn() {
      const section = Math.floor(random() * texts.length);
      await click(pick(['header', '.rep-said']), section);
      return `[turns to section ${section}]`;
    },
    async type() {
      const text = unsaid.pop();
      if (!text) return undefined;
      const section = Math.floor(random() * texts.length);
      await click('.rep-said', section);
      await page.keyboard.down('Control');
      await page.keyboard.press('End');
      await page.keyboard.up('Control');
      await page.keyboard.type(`${texts[section]!.trim() && '. '}${text}${pick(['', '.'])}`);
      expected = [...expected, { text: plain(text) }];
      return `[types «${text}» into section ${section}]`;
    },
    async correct() {
      const place = someWord();
      if (!place) return undefined;
      await page.mouse.click(...(await placeOf(viewer, place.section, place.word, false)), { count: 2 });
      const way = pick(['type', 'say']);
      await (way === 'type' ? page.keyboard.type('иначе') : say('иначе'));
      rewrite(place, 'иначе');
      return `[corrects «${place.word}»: ${way}]`;
    },
    async fillGap() {
      const place = someWord();
      if (!place) return undefined;
      await page.mouse.click(...(await placeOf(viewer, place.section, place.word, true)));
      await say('примерно');
      rewrite(place, `${place.word} примерно`);
      return `[caret behind «${place.word}»] «примерно»`;
    },
    async undo() {
      if (done.length < 2) return undefined;
      const before = texts;
      // A step without a text of its own may come first.
      for (let tries = 0; tries < 4 && `${texts}` === `${before}`; tries++) {
        await page.click('#report-undo');
        texts = await saidTexts(viewer);
      }
      const back = done.findLastIndex((one) => `${one.texts}` === `${texts}`);
      if (back < 0) return undefined;
      done.splice(back + 1);
      expected = done.at(-1)!.expected;
      return '[undo]';
    },
    async image() {
      const place = someWord();
      if (place) await page.mouse.click(...(await placeOf(viewer, place.section, place.word, true)));
      await viewer.click(0, [8, 8]);
      return '[caret in a text, then the image]';
    },
  };

  const log: string[] = [];
  const often = ['say', 'say', 'say', ...Object.keys(steps)];
  for (let count = 0; count < 9; count++) {
    const told = await steps[count ? pick(often) : 'say']!();
    if (!told) continue;
    log.push(told);
    texts = await saidTexts(viewer);
    if (`${texts}` !== `${done.at(-1)!.texts}`) done.push({ texts, expected });
    const fault = faultOf(texts, expected);
    if (fault) return `${seed}: ${log.join(' → ')}\n  ${fault}\n  ${texts.filter(Boolean).join('\n  ')}`;
  }
  return '';
}

test(
  'whatever is done in the report, a sentence that was said stands there once and whole',
  async () => {
    const sequences = Number(process.env.SEQUENCES ?? 8);
    const from = Number(process.env.FROM ?? 1);
    const folder = testFolder();
    const viewer = await startViewer({ series: [{ slices: 1, rows: 16, cols: 16 }] });
    await viewer.page.setViewport({ width: 1500, height: 1000 });
    await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
    const faults: string[] = [];
    for (let seed = from; seed < from + sequences; seed++) {
      const path = join(folder, String(seed));
      const { description } = STUDIES[seed % STUDIES.length]!;
      const series = [{ modality: 'MR' as const, slices: 1, rows: 16, cols: 16 }];
      await writeStudy(path, { description, patient: { name: `Patient${seed}`, id: `R${seed}` }, series });
      await openReport(viewer, path, `Patient${seed}`);
      const fault = await work(viewer, seed);
      if (fault) faults.push(fault);
    }
    expect(faults.join('\n\n')).toBe('');
  },
  10 * WAIT_MS + 5000 * Number(process.env.SEQUENCES ?? 8),
);
