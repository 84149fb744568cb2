import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { bundled, READING, REPORT } from './code.mjs';

const HERE = fileURLToPath(new URL('.', import.meta.url));
const within = (folder, type) =>
  readdirSync(folder)
    .filter((name) => name.endsWith(type))
    .sort()
    .map((name) => `${folder}${name}`);

const reportLines = (isMeant) =>
  within(`${HERE}reports/`, '.txt')
    .filter(isMeant)
    .flatMap((file) => readFileSync(file, 'utf8').split('\n'));
const isEdited = (file) => file.includes('edited');

/** The lines of all marked reports, but not of those that stand as a recogniser gives them. */
export const reports = () => reportLines((file) => !isEdited(file));

/** Those, without the marks of an editor. */
const unmarked = (lines) => lines.map((line) => line.replace(/[{}]|[.,;?](?= |$)/g, ''));
export const heardReports = () => unmarked(reportLines(isEdited));

/** All dictations as a recogniser gives them, a line each, without any marks. */
export const heardDictations = () =>
  [
    ...heardReports(),
    ...within(`${HERE}dictated/`, '.txt').flatMap((file) => unmarked(readFileSync(file, 'utf8').split('\n'))),
  ]
    .filter((line) => line.startsWith('['))
    .map((line) => line.replace(/\[[^\]]*\] ?/g, ''));

/** Changes with all that decides what the report learns: its texts, and the code that reads them and learns. `others`: files that the learner reads beside them. */
export async function sourcesDigest(reading = READING, learner = 'learned.mjs', others = []) {
  const hash = createHash('sha256');
  const files = [
    ...within(HERE, '.txt'),
    ...within(`${HERE}reports/`, '.txt'),
    ...within(`${REPORT}placing/`, '-examples.json'),
    ...others,
  ];
  for (const file of files) hash.update(readFileSync(file));
  const templates = JSON.parse(readFileSync(`${REPORT}templates/templates.json`, 'utf8'));
  const read = ({ id, sections }) => [id, sections.map(({ t, k, x, aliases }) => [t, k, x, aliases])];
  hash.update(JSON.stringify(templates.map(read)));
  // Without comments and white space, which change nothing.
  for (const code of [reading, `export * from '${HERE}${learner}'`]) hash.update(await bundled(code));
  return hash.digest('hex').slice(0, 16);
}
