// How well the program understands what a doctor takes back while speaking.
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const FOLDER = fileURLToPath(new URL('corrections/', import.meta.url));

/** Only the words count. */
const plain = (text) =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[^а-яa-z\d]+/g, ' ')
    .trim();

/** What was said, and behind «=» in lines of their own what may stand in the report. Between two breaths stands «/». */
const passages = () =>
  readdirSync(FOLDER)
    .sort()
    .flatMap((name) =>
      readFileSync(FOLDER + name, 'utf8')
        .trim()
        .split(/\n\n/),
    )
    .map((passage) => {
      const [said, ...meant] = passage.split('\n');
      return { said: said.replaceAll(' / ', '\n'), meant: meant.map((line) => plain(line.slice(1))) };
    });

/** Percent of the slips that are put right, and that change into something else; and of what is none and stays as it was said. */
export function figuresOf(withCorrectionsApplied) {
  const read = passages().map(({ said, meant }) => {
    const [was, is] = [said, withCorrectionsApplied(said).text].map(plain);
    return { isSlip: !meant.includes(was), isRight: meant.includes(is), isChanged: is !== was };
  });
  const percent = (some, suits) => Number(((100 * some.filter(suits).length) / some.length).toFixed(1));
  const slips = read.filter(({ isSlip }) => isSlip);
  const others = read.filter(({ isSlip }) => !isSlip);
  return {
    right: percent(slips, ({ isRight }) => isRight),
    wrong: percent(slips, ({ isRight, isChanged }) => isChanged && !isRight),
    kept: percent(others, ({ isRight }) => isRight),
  };
}
