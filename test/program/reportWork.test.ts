/**
 * Random work on the reports of two patients: each sentence that was said or typed, and not taken back, stands in its patient's
 * report once and whole, and every number is that of its measurement or program.
 * `SEQUENCES=1000 FROM=1` lets more of it happen, some seconds each.
 */
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ReportFile } from '../../src/base/records/report.ts';
import type { ProgramWindow } from '../../src/platform/types.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';
import { openReport } from './openReport.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

type WindowMode = 'simple' | 'by sections';

/** Sentences that speak for themselves, what is said of an organ a breath after its name, and what may be measured. */
const STUDIES = [
  {
    description: 'Abdomen',
    other: 'Позвоночник · пояснично-крестцовый отдел',
    sentences: [
      'печень не увеличена',
      'в седьмом сегменте печени гемангиома 20 мм',
      'холедох 6 мм',
      'селезенка не увеличена',
      'надпочечники не утолщены',
      'забрюшинные лимфоузлы до 8 мм',
      'в малом тазу свободная жидкость',
    ],
    named: ['аорта · расширена до 32 мм', 'поджелудочная железа · однородная'],
    sized: 'в правой почке киста',
    about: 'брюшная аорта',
  },
  {
    description: 'L-Spine',
    other: 'Брюшная полость · норма',
    sentences: [
      'лордоз сглажен',
      'на уровне L4-L5 протрузия диска 3 мм',
      'в теле L3 гемангиома 14 мм',
      'позвоночный канал не сужен',
      'конус спинного мозга на уровне L1',
      'паравертебральные мышцы не изменены',
    ],
    named: ['желтые связки · утолщены до 6 мм'],
    sized: 'в теле L5 киста',
    about: 'позвоночный канал',
  },
];

/** It changes in its place when its number does, so that every earlier state knows it. */
interface Sentence {
  text: string;
  /** Said a breath before; the title of the section may say it already. */
  name?: string;
  /** Before the doctor corrected it. */
  said?: string;
}

/** One patient's report. */
interface Work {
  uid: string;
  name: string;
  unsaid: string[];
  named: string[];
  expected: readonly Sentence[];
  /** What was expected after each step, the present one last. */
  states: (readonly Sentence[])[];
  size?: { sentence: Sentence; length: number; y: number };
  result?: { sentence: Sentence; source: string };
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
    const forms = name ? [`${name} ${text}`, `${name} | ${text}`, text] : [text];
    const found = left.flatMap((one, i) =>
      forms.filter((form) => one.includes(` | ${form} | `)).map((form) => [i, form] as const),
    );
    const [at, form] = found[0] ?? [];
    if (at === undefined) return `not whole: «${text}»`;
    left[at] = left[at]!.replace(` | ${form} | `, ' | ');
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

const withoutTags = (markup: string) => markup.replace(/<br>/g, '\n').replace(/<[^>]*>/g, '');

/** The doctor's words as they are stored, by section; behind these the free dictation. The conclusion is made of the others. */
async function saidTexts(viewer: ViewerPage, { uid }: Work): Promise<string[]> {
  await viewer.run(({ Report }) => Report.finishShift());
  const file = (await viewer.window.evaluate(`api.report.load('${uid}')`)) as ReportFile | null;
  if (!file) return [];
  const { sections, asm, raw } = file;
  const said = sections.map(({ said, k }, i) => (k ? '' : (asm?.secs[i] ?? withoutTags(said))));
  return [...said, asm ? [...asm.unclear, raw.trim().slice(asm.rawBase?.length)].join('\n') : raw];
}

/** The middle of a word of the doctor's own text, or the gap behind it. */
const placeOf = (viewer: ViewerPage, word: string, inGap: boolean) =>
  viewer.run(
    (_, wanted, behind): [number, number] | null => {
      for (const part of document.querySelectorAll('.rep-section > .rep-said')) {
        const walker = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
        const range = document.createRange();
        while (walker.nextNode()) {
          const { data } = walker.currentNode as Text;
          const at = data.toLowerCase().replaceAll('ё', 'е').indexOf(wanted);
          if (at < 0 || !part.checkVisibility()) continue;
          part.scrollIntoView({ block: 'center' });
          range.setStart(walker.currentNode, at);
          range.setEnd(walker.currentNode, at + wanted.length);
          const { left, right, top, height } = range.getBoundingClientRect();
          return [behind ? right - 0.5 : (left + right) / 2, top + height / 2];
        }
      }
      return null;
    },
    word,
    inGap,
  );

/** Random work on the shown report, and on that of the other patient; gives what went wrong, with the steps that led there. */
async function work(viewer: ViewerPage, second: ProgramWindow, mode: WindowMode, seed: number, works: Work[]) {
  const { page } = viewer;
  const isSimple = mode === 'simple';
  const random = randomOf(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const say = (phrase: string) => viewer.run(({ Report }, one) => Report.heard(one), phrase);
  const { sized, about, other } = STUDIES[seed % STUDIES.length]!;
  let now = works[0]!;
  let texts: string[] = [];

  const add = (text: string, name?: string): Sentence => {
    const sentence = { text: plain(text), ...(name && { name: plain(name) }) };
    now.expected = [...now.expected, sentence];
    return sentence;
  };
  /** A word within a sentence, standing nowhere else. */
  const someWord = () => {
    const all = ` ${texts.map(plain).join(' ')} `;
    const own = now.expected.filter((one) => one !== now.result?.sentence && one !== now.size?.sentence);
    const places = own.flatMap((sentence) =>
      sentence.text
        .split(' ')
        .slice(0, -1)
        .filter((word) => word.length > 4 && all.split(word).length === 2)
        .map((word) => ({ sentence, word })),
    );
    return places.length ? pick(places) : undefined;
  };
  const rewrite = (sentence: Sentence, text: string) => {
    now.expected = now.expected.map((one) => (one === sentence ? { ...one, text, said: one.said ?? one.text } : one));
  };
  const end = async () => {
    await page.keyboard.down('Control');
    await page.keyboard.press('End');
    await page.keyboard.up('Control');
  };
  const visible = async (selector: string) => {
    for (const one of await page.$$(selector))
      if (await one.evaluate((element) => element.checkVisibility())) return one;
    return undefined;
  };
  const origin = (source: string) => ({ source, about, finds: [] });

  const steps: Record<string, () => Promise<string | undefined>> = {
    async say() {
      const text = now.unsaid.pop();
      if (!text) return undefined;
      await say(text);
      add(text);
      return `«${text}»`;
    },
    async name() {
      const [name, text] = now.named.pop()?.split(' · ') ?? [];
      if (!name || !text) return undefined;
      await say(name);
      await say(text);
      add(text, name);
      return `«${name}» «${text}»`;
    },
    async turn() {
      const sections = await page.$$('.rep-section:not(.conclusion, .conclusion ~ *) > :is(header, .rep-said)');
      const section = pick(sections);
      if (isSimple || !section) return undefined;
      await section.evaluate((element) => element.scrollIntoView({ block: 'center' }));
      await section.click();
      return `[turns to ${await section.evaluate((element) => element.textContent!.slice(0, 20))}]`;
    },
    async type() {
      const text = now.unsaid.pop();
      const field = text && (await visible('.rep-raw, .rep-section > .rep-said'));
      if (!text || !field) return undefined;
      await field.evaluate((element) => element.scrollIntoView({ block: 'center' }));
      await field.click();
      await end();
      await page.keyboard.press('Enter');
      await page.keyboard.type(`${text}${pick(['', '.'])}`);
      add(text);
      return `[types «${text}»]`;
    },
    async correct() {
      const word = someWord();
      const place = word && (await placeOf(viewer, word.word, false));
      if (!place) return undefined;
      await page.mouse.click(...place, { count: 2 });
      const way = isSimple ? 'type' : pick(['type', 'say']);
      await (way === 'type' ? page.keyboard.type('иначе') : say('иначе'));
      rewrite(word.sentence, word.sentence.text.replace(word.word, 'иначе'));
      return `[corrects «${word.word}»: ${way}]`;
    },
    async fillGap() {
      const word = isSimple ? undefined : someWord();
      const place = word && (await placeOf(viewer, word.word, true));
      if (!place) return undefined;
      await page.mouse.click(...place);
      await say('примерно');
      rewrite(word.sentence, word.sentence.text.replace(word.word, `${word.word} примерно`));
      return `[caret behind «${word.word}»] «примерно»`;
    },
    async undo() {
      if (now.states.length < 2) return undefined;
      // A name and what was said of it are two steps, and some have no text of their own.
      for (let tries = 0; tries < 5; tries++) {
        await say('отмени');
        texts = await saidTexts(viewer, now);
        const back = now.states.findLastIndex((state, i) => i < now.states.length - 1 && !faultOf(texts, state));
        if (back < 0) continue;
        now.states.splice(back + 1);
        now.expected = now.states.at(-1)!;
        break;
      }
      return '[undo]';
    },
    async image() {
      const word = someWord();
      const place = word && (await placeOf(viewer, word.word, true));
      if (place) await page.mouse.click(...place);
      await viewer.run(({ app }) => {
        app.tools.left = 'wl';
      });
      await viewer.click(0, [60, 2]);
      return '[caret in a text, then the image]';
    },
    async size() {
      // Beside a draft the doctor puts the caret where the number belongs.
      if (now.size || (await visible('.assembled'))) return undefined;
      await say(sized);
      const y = 10 + 20 * works.indexOf(now);
      await viewer.measure(12, y);
      await viewer.shows('#report-waiting', '12 мм');
      await viewer.run(() => document.querySelector<HTMLElement>('#report-waiting')!.click());
      now.size = { sentence: add(`${sized} 12 мм`), length: 12, y };
      return `«${sized}» [measures 12 mm]`;
    },
    async pull() {
      const { size } = now;
      if (!size) return undefined;
      const length = size.length + 8;
      // Only a selected line has ends to take hold of.
      await viewer.run(({ app }) => {
        app.tools.left = 'length';
      });
      await viewer.click(0, [10 + size.length / 2, size.y]);
      await viewer.drag(0, [
        [10 + size.length, size.y],
        [10 + length, size.y],
      ]);
      for (const state of new Set(now.states.flat().concat(now.expected)))
        state.text = state.text.replace(`${size.length} мм`, `${length} мм`);
      size.length = length;
      return `[pulls the line to ${length} mm]`;
    },
    async result() {
      const source = `vessel ${now.uid}`;
      const text = `Наибольший диаметр ${now.result ? 40 + Math.floor(random() * 50) : 30} мм`;
      if (now.result) {
        const was = now.result.sentence.text;
        const line = (said: string) => `Н${said.slice(1)}.`;
        await viewer.run(
          ({ Report, app }, uid, ...[before, after, from]) =>
            Report.followResult(app.studies.find((one) => one.uid === uid)!, before, after, from),
          now.uid,
          line(was),
          `${text}.`,
          origin(source),
        );
        now.result.sentence.text = plain(text);
        return `[the program corrects: ${text}]`;
      }
      await viewer.run(({ Report }, one, from) => Report.addText(one, from), `${text}.`, origin(source));
      now.result = { source, sentence: add(text) };
      return `[a program adds: ${text}]`;
    },
    async otherWindow() {
      const text = now.unsaid.pop();
      if (!text || !texts.some(Boolean)) return undefined;
      await second.evaluate(`(async () => {
        const file = await api.report.load('${now.uid}');
        const at = file.sections.findIndex(({ k }, i) => !k && i > 2 && !(file.asm && i in file.asm.secs));
        file.sections[at].said += (file.sections[at].said && '<br>') + '${text}.';
        await api.report.save('${now.uid}', { ...file, updated: Date.now() }, file.updated);
      })()`);
      add(text);
      await vi.waitFor(async () => expect((await saidTexts(viewer, now)).join()).toContain(text));
      await viewer.until(
        (_, wanted) => document.querySelector('#report-sections')!.textContent!.includes(wanted),
        text,
      );
      // Its steps are forgotten with this.
      now.states = [];
      return `[another window: ${text}]`;
    },
    async otherPatient() {
      now = works.find((one) => one !== now)!;
      await viewer.run(({ app, showStudy }, uid) => showStudy(app.studies.find((one) => one.uid === uid)!), now.uid);
      await viewer.shows('#report-study', now.name);
      await viewer.until(() => document.querySelector('.rep-section') !== null);
      await viewer.settled();
      return `[turns to ${now.name}]`;
    },
    async assemble() {
      const button = isSimple ? await visible('#report-assemble:not(:disabled)') : undefined;
      if (!button) return undefined;
      await button.click();
      await viewer.until(() => document.querySelector('#report-assemble')!.ariaBusy === 'false');
      return '[assembles]';
    },
    async copy() {
      await page.click('#report-copy');
      if (await viewer.run(() => document.querySelector('#report-confirm')?.textContent))
        await page.click('#report-copy');
      return '[copies]';
    },
    async template() {
      await viewer.run((_, label) => {
        document.querySelector<HTMLElement>('#report-template')!.click();
        [...document.querySelectorAll<HTMLElement>('.rep-row')]
          .find(({ textContent }) => textContent === label)
          ?.click();
      }, other);
      const confirm = await page.$('.qz-confirm .primary');
      await confirm?.click();
      if (!confirm) return undefined;
      texts = await saidTexts(viewer, now);
      // Only the free dictation goes along, as it was before a draft in which the doctor corrected it.
      const rest = barred(texts.at(-1)!);
      now.expected = now.expected.flatMap((one) => {
        const text = [one.text, one.said].find((wording) => wording && rest.includes(` | ${wording} | `));
        return text ? { ...one, text } : [];
      });
      return '[another template]';
    },
  };

  const log: string[] = [];
  const often = ['say', 'say', 'say', 'type', 'undo', ...Object.keys(steps)];
  for (let count = 0; count < 10; count++) {
    const told = await steps[count ? pick(often) : 'say']!();
    if (!told) continue;
    log.push(told);
    for (const one of [now, ...works]) {
      const stored = await saidTexts(viewer, one);
      if (one === now) texts = stored;
      const fault = faultOf(stored, one.expected);
      if (fault)
        return `${seed}: ${log.join(' → ')}\n  ${one.name}: ${fault}\n  ${stored.filter(Boolean).join('\n  ')}`;
    }
    if (now.states.at(-1) !== now.expected) now.states.push(now.expected);
  }
  return '';
}

test.each<WindowMode>(['simple', 'by sections'])(
  'whatever is done in a report, a sentence stands there once and whole, with its numbers: %s',
  async (mode) => {
    const sequences = Number(process.env.SEQUENCES ?? 5);
    const from = Number(process.env.FROM ?? 1);
    const folder = testFolder();
    const viewer = await startViewer({ series: [{ slices: 1, rows: 64, cols: 64, spacing: 1 }] });
    vi.spyOn(viewer.program.platform.clipboard, 'writeText').mockResolvedValue();
    const second = viewer.program.viewerOpening.open([], { newWindow: true })!;
    await vi.waitUntil(() => second.evaluate('!!globalThis.api?.report').catch(() => false));
    await viewer.page.setViewport({ width: 1500, height: 1000 });
    await viewer.run((_, simple) => localStorage.setItem('osr_report_simple', simple), mode === 'simple' ? '1' : '0');
    const faults: string[] = [];
    for (let seed = from; seed < from + sequences; seed++) {
      const { description, sentences, named } = STUDIES[seed % STUDIES.length]!;
      const series = [{ modality: 'MR' as const, slices: 1, rows: 64, cols: 64, spacing: 1 }];
      const works: Work[] = [];
      for (const one of ['A', 'B']) {
        const name = `Patient${seed}${one}`;
        const { uid } = await writeStudy(join(folder, String(seed), one), {
          description,
          patient: { name, id: name },
          series,
        });
        const half = (list: readonly string[]) => list.filter((_, i) => i % 2 === works.length);
        works.push({ uid, name, unsaid: half(sentences), named: half(named), expected: [], states: [[]] });
      }
      await openReport(viewer, join(folder, String(seed)), `Patient${seed}`);
      const shown = await viewer.run(() => document.querySelector('#report-study')!.textContent!);
      const fault = await work(viewer, second, mode, seed, shown.includes(works[0]!.name) ? works : works.toReversed());
      if (fault) faults.push(fault);
    }
    expect(faults.join('\n\n')).toBe('');
  },
  10 * WAIT_MS + 20_000 * Number(process.env.SEQUENCES ?? 5),
);
