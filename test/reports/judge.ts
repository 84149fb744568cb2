/** What is wrong with a copied report, beside what was dictated. It knows words, not medicine. */
import { escapePattern } from '../../src/base/wordEdges.ts';
import type { DictatedReport, Finding } from './cases.ts';

/**
 * `title` keeps its spelling, for messages and exact comparisons.
 */
interface Block {
  title: string;
  /** Both in the form in which texts are compared. */
  name: string;
  text: string;
}

/**
 * Texts and wanted words meet only in this form: «5 х 6мм» becomes «5×6 мм». The second number is
 * looked at but not consumed, so that it can begin the next pair in «5 на 6 на 7». Line breaks
 * stay, because `sentencesOf` splits at them.
 */
const plain = (text: string): string =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\u00a0\u202f\u2009]/g, ' ')
    .replace(/[‐‑‒–—−]/g, '-')
    // Not in «L5 на 6 мм».
    .replace(/(?<![a-z]\d?)(\d)\s*(?:на|[xх*×])\s*(?=\d)/g, '$1×')
    .replace(/(\d)(мм|см|мл)/g, '$1 $2')
    .replace(/(\d) %/g, '$1%')
    .replace(/[ \t]+/g, ' ');

/** "Увеличена" is not in «не увеличена». */
function holds(text: string, wanted: string): boolean {
  // Only the wanted words are converted here; `text` must have been through `plain` already.
  return wanted.split('|').some((one) => {
    const word = plain(one);
    // «Справа» holds "прав".
    const start = /^\d/.test(word) ? '(?<![\\d,×])' : '(?<![a-zа-я])(?:с(?=прав|лев))?';
    // A number may not be part of a longer one or of a size: «12» is in «12 мм», but not in «112»,
    // «3,12» or «12×8».
    const end = /\d$/.test(word) ? '(?![\\d×]|,\\d)' : '';
    // Only a «не» directly before the word negates it. A wanted word that brings its own negation
    // skips this check.
    const negated = /^(не|без|нет) /.test(word) ? '' : '(?<!(?<![а-я])не )';
    return new RegExp(start + negated + escapePattern(word) + end).test(text);
  });
}

const holdsAll = (text: string, words: readonly string[]): boolean => words.every((word) => holds(text, word));

/** The method stands first, without its title; «Заключение» and «Рекомендации» have lines of their own. */
function blocksOf(copied: string): Block[] {
  // The first block exists before any line is read, so text without a title has somewhere to go.
  const blocks: { title: string; text: string }[] = [{ title: 'Методика', text: '' }];
  for (const line of copied.split('\n')) {
    const [, title = '', text = ''] = /^([А-ЯЁA-Z][^:.!?]{1,90}):\s(.*)$/.exec(line) ?? [];
    // Tested before the titles. Once the conclusion has begun, a line such as «Печень: киста»
    // belongs to it and opens no section.
    if (/^(Заключение|Рекомендации):?\s*$/.test(line)) blocks.push({ title: line.replace(/:?\s*$/, ''), text: '' });
    else if (title && !blocks.some((one) => one.title === 'Заключение')) blocks.push({ title, text });
    else blocks.at(-1)!.text += `\n${line}`;
  }
  // Converted last, because titles are recognised by their capital letter.
  return blocks.map(({ title, text }) => ({ title, name: plain(title), text: plain(text).trim() }));
}

/** The description of a template without sections has no title, and stands behind the method. */
const isNamed = ({ title, name }: Block, names: string): boolean =>
  names.split('|').some((one) => name.startsWith(plain(one)) || (one === 'Описание' && title === 'Методика'));
const sentencesOf = (text: string): string[] => text.split(/(?<=[.!?;])\s+|\n/).filter(Boolean);

/** «Других очагов не выявлено» denies nothing that was found. */
const OTHERS = /(?<![а-я])(друг(их|ие|ой|ого)|иных|остальн[а-я]+|больше)(?![а-я])/;

/**
 * Matches whole words, unlike `holds`, which takes a word's beginning: the denial «очаг» is not in
 * «очагов».
 */
const denying = (sentence: string, denial: string): boolean =>
  denial
    .split('|')
    .some((one) => new RegExp(`(?<![a-zа-я\\d])${escapePattern(plain(one))}(?![a-zа-я])`).test(sentence)) &&
  !OTHERS.test(sentence);

function findingFaults(finding: Finding, blocks: Block[], all: Finding[]): string[] {
  const { has, denies = [] } = finding;
  const what = has.join(' + ');
  const isDenied = (sentence: string) => denies.some((denial) => denying(sentence, denial));
  const own = blocks.filter((block) => isNamed(block, finding.in));
  // Denying sentences are left out first; otherwise «Кисты не выявлены» would pass for the finding
  // «кист».
  const described = own.find(({ text }) =>
    holdsAll(
      sentencesOf(text)
        .filter((one) => !isDenied(one))
        .join(' '),
      has,
    ),
  );
  // Without its section the finding has nothing more to compare. The hint searches whole texts,
  // denials included.
  if (!described) {
    const elsewhere = blocks.filter(({ text }) => holdsAll(text, has)).map(({ title }) => `«${title}»`);
    return [`"${what}" is not in «${finding.in}», but in: ${elsewhere.join(', ') || 'nothing'}`];
  }
  // Another section's finding is misplaced here, unless this finding's own words cover it: «киста»
  // is no stranger beside «киста + 12 мм».
  const strangers = all.filter(
    (other) => !isNamed(described, other.in) && holdsAll(described.text, other.has) && !holdsAll(what, other.has),
  );
  // Denials are sought in every block that fits the section's name, not just in the one that
  // describes the finding.
  return [
    ...strangers.map((other) => `«${described.title}» also holds "${other.has.join(' + ')}"`),
    ...own.flatMap(({ text }) => sentencesOf(text).filter(isDenied)).map((one) => `beside "${what}" stands "${one}"`),
  ];
}

function conclusionFaults(findings: Finding[], blocks: Block[], phrases: string[]): string[] {
  // A report without a conclusion gives an empty text, so each wanted word is reported as lacking.
  const conclusion = blocks.find(({ title }) => title === 'Заключение')?.text ?? '';
  const lacking = findings.flatMap((one) => one.conclusion ?? []).filter((word) => !holds(conclusion, word));
  // Phrases that share no word with any finding; they may not turn up literally in the conclusion.
  const remarks = phrases.filter((phrase) => !findings.some(({ has }) => has.some((word) => holds(phrase, word))));
  const denials = sentencesOf(conclusion).filter(
    (one) => /признаков.*не (выявлено|определяется)/.test(one) && !OTHERS.test(one),
  );
  return [
    ...lacking.map((word) => `the conclusion lacks "${word}"`),
    ...remarks
      .filter((one) => conclusion.includes(one))
      .map((one) => `the conclusion holds "${one}", which is no finding`),
    ...denials.map((one) => `the conclusion says "${one}"`),
  ];
}

/**
 * Takes a whole chain such as «12×8 мм» or «5-7 мм» as one size.
 */
const SIZE = /((?:\d+(?:,\d+)?[×-])*\d+(?:,\d+)?) ?(?:мм|см|мл|°|%)/g;
const numbersOf = (text: string): string[] => text.match(/\d+(?:,\d+)?/g) ?? [];

/** Sizes that nobody said, open choices, the study's name in a section, phrases without a stop between them. */
function inventedFaults(blocks: Block[], phrases: string[]): string[] {
  const said = phrases.join('\n');
  // Numbers are compared one by one and as text: after «12 на 8 мм» the size «8×12 мм» passes,
  // while «12×9 мм» is reported for its 9.
  const known = new Set(numbersOf(said));
  const described = blocks.filter(({ title }) => title !== 'Методика');
  // Phrases run together when a single blank parts them: «киста печени камень почки» is reported,
  // but a full stop after «печени» clears it.
  return described.flatMap(({ title, text }) => [
    ...[...text.matchAll(SIZE)]
      .filter(([, value]) => !numbersOf(value!).every((one) => known.has(one)))
      .map(([whole]) => `«${title}» says "${whole}", which nobody measured`),
    ...(text.match(/[а-я]{3,}\/[а-я]+/g) ?? [])
      .filter((choice) => !said.includes(choice))
      .map((choice) => `«${title}» leaves "${choice}" open`),
    ...phrases
      .filter((phrase) => /^(мрт|кт) /.test(phrase) && text.includes(phrase))
      .map((phrase) => `«${title}» holds the study's name "${phrase}"`),
    // «Киста 12 мм» and «с перегородкой» are one sentence.
    ...phrases
      .map((phrase, i) => (/^(?:с|без|в|на|и) /.test(phrase) ? '' : `${phrases[i - 1]} ${phrase}`))
      .filter((both) => both && text.includes(both))
      .map((both) => `«${title}» runs phrases together: "${both}"`),
  ]);
}

/**
 * Leaves what a report can repeat: «печень > киста / 12 мм» becomes «киста 12 мм».
 */
const spoken = (phrases: readonly string[]): string[] =>
  phrases.map((phrase) => plain(phrase.replace(/^[^>]+>\s*/, '').replaceAll(' / ', ' ')));

/** Also «мышцы не атрофичны» for «атроф». */
const mentions = (text: string, word: string): boolean =>
  holds(text, word) || holds(text, word.replace(/^|(?<=\|)/g, 'не '));

/** Nothing for a report that says what was said. */
export function faultsOf(report: DictatedReport, copied: string): string[] {
  const { conclusion = [], findings = [], remarks = [], never = [] } = report;
  const blocks = blocksOf(copied);
  const said = spoken(report.said);
  // The conclusion is judged only beside findings, since a normal study may well deny everything.
  // Dictated conclusions count as said, so their numbers are not taken for invented ones.
  return [
    ...findings.flatMap((finding) => findingFaults(finding, blocks, findings)),
    ...(findings.length ? conclusionFaults(findings, blocks, said) : []),
    ...inventedFaults(blocks, [...said, ...spoken(conclusion)]),
    ...never.filter((word) => holds(plain(copied), word)).map((word) => `nobody said "${word}"`),
    ...remarks
      .filter(
        ({ in: where, has }) =>
          !blocks.some((block) => isNamed(block, where) && has.every((word) => mentions(block.text, word))),
      )
      .map(({ in: where, has }) => `«${where}» lacks "${has.join(' + ')}"`),
  ];
}
