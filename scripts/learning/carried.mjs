// Learns which remarks are told of the side or the level of one before them, and have to say it themselves in another section.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { bundled, reportCode } from './code.mjs';
import { learnAnswer } from './logistic.mjs';
import { PLACES, templates } from './material.mjs';
import { bytes } from './packed.mjs';

const HERE = fileURLToPath(new URL('carried/', import.meta.url));
const CODE = "export * from './placing/carriedTraits.ts'";
const { SURELY, unplacedIn } = await reportCode(CODE);

const texts = () =>
  readdirSync(HERE)
    .sort()
    .map((name) => readFileSync(HERE + name, 'utf8'));

/** «[Кости черепа] слева перелом / +[Пазухи] в ячейках кровь»: the second has to say it. */
function casesIn(study, dictation) {
  const remarks = dictation.split(' / ').map((remark) => {
    const [, isYes, title, text] = /^(\+?)\[(.*?)\] (.*)$/.exec(remark);
    return { isYes: Boolean(isYes), title, text };
  });
  const { sections } = templates.find(({ id }) => id === study);
  return unplacedIn(remarks, sections).map(({ at, lead, shows }) => ({
    text: JSON.stringify(remarks.slice(lead, at + 1)),
    isYes: remarks[at].isYes,
    places: shows,
  }));
}

/** One dictation in so many is held back, to measure by. */
const HELD_BACK = 10;
const cases = (isMeant) =>
  texts().flatMap((text) =>
    [...text.matchAll(/^# (.*)\n(.*)/gm)]
      .filter((_, i) => isMeant(i % HELD_BACK === 0))
      .flatMap(([, study, dictation]) => casesIn(study, dictation)),
  );

/** What `src/report/placing/learned-carried.json` holds. */
export const carried = async () => ({
  of: await carriedDigest(),
  carries: bytes(
    learnAnswer(
      cases((isHeldBack) => !isHeldBack),
      PLACES / 4,
    ),
  ),
});

/** Percent of those held back that are found, and of the found ones those that are wrong. */
export function figuresOf(carries) {
  const held = cases((isHeldBack) => isHeldBack);
  const found = held.filter(({ places }) => carries(places) > SURELY);
  const right = found.filter(({ isYes }) => isYes).length;
  const percent = (part, all) => Math.round((1000 * part) / all) / 10;
  const all = held.filter(({ isYes }) => isYes).length;
  return { found: percent(right, all), wrong: percent(found.length - right, found.length) };
}

export async function carriedDigest() {
  const hash = createHash('sha256').update(await bundled(CODE));
  for (const text of texts()) hash.update(text);
  return hash.digest('hex').slice(0, 16);
}
