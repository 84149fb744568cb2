// no-i18n-file: parts of patterns
/** Mistakes in an authored region file that its schema cannot see. Only the check of the shipped files runs this. */

import type { KbPathology, KbRegion, KbSign, KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import type { ReportTemplate, TemplateSection } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { sentencesOf } from '../../language/forms.ts';
import { asSaid, normalize } from '../../language/numbers.ts';
import { saysNormal } from '../../placing/normal.ts';
import { replay } from '../choices.ts';
import { readyText } from '../compose.ts';
import { conclusion as conclusionOf } from '../conclusion.ts';
import { kwParse } from '../kwParse.ts';
import { forTpl, regionOf } from '../lookups.ts';
import { findPathology } from '../naming.ts';
import { comparisonsOf, PLACEHOLDER } from '../notation.ts';

/**
 * The checks are generators that delegate to each other with `yield*`. None of them runs until its
 * result is iterated.
 */
type Problems = Generator<string>;

/**
 * Prefixes nest, so a message reads like "tear: sign horn: def 1 is not an option".
 */
function* within(place: string, problems: Problems): Problems {
  for (const problem of problems) yield `${place}: ${problem}`;
}

/**
 * The filter keeps second and later occurrences and the set reports each once: a, b, a, a gives
 * one message for a.
 */
function* repeated(what: string, values: string[]): Problems {
  for (const value of new Set(values.filter((one, i) => values.indexOf(one) < i)))
    yield `${what} "${value}" is repeated`;
}

function* notLowerCase(field: string, texts: string[] = []): Problems {
  for (const text of texts) if (text !== low(text)) yield `${field} "${text}" must be lower case, without yo`;
}

/**
 * The doctor's phrase is normalised before it is compared, so an authored phrase must already be
 * in that form: "столлер три" has to be written "столлер 3".
 */
function* notNormalised(field: string, phrases: string[] = []): Problems {
  for (const phrase of phrases)
    if (normalize(phrase) !== asSaid(phrase)) yield `${field} "${phrase}" never matches; write "${normalize(phrase)}"`;
}

function* signProblems({ id, def, options }: KbSign): Problems {
  // "size" is taken by the measure in placeholders and conditions. A dot can't be part of an id
  // either, as it separates the id from its form.
  if (id === 'size' || !/^[a-z]\w*$/i.test(id)) yield 'the id must be a Latin name other than "size"';
  // A null or absent default is allowed. With one option, only 0 passes.
  if (typeof def === 'number' && !options[def]) yield `def ${def} is not an option`;
  yield* repeated(
    'option',
    options.map(({ c }) => c),
  );
}

function* placeholderProblems({ signs, measure }: KbPathology, template = ''): Problems {
  // Whatever brace is left once the well-formed placeholders are gone belongs to a broken one.
  if (/[{}]/.test(template.replace(PLACEHOLDER, ''))) yield 'a brace stands alone';
  for (const [placeholder, name] of template.matchAll(PLACEHOLDER)) {
    // "horn.short" gives the id horn and the form short; "horn" gives no form.
    const [id, form] = name!.split('.');
    const sign = signs.find((one) => one.id === id);
    // The chain reports at most one problem for a placeholder. `size` needs a measure and has no
    // forms. A plain placeholder needs `t` on every option of its sign, though an empty `t` will
    // do.
    if (id === 'size' ? !measure : !sign) yield `${placeholder} names nothing`;
    else if (form !== undefined && (form !== 'short' || !sign)) yield `${placeholder} has an unknown form`;
    else if (!form && sign?.options.some(({ t }) => t === undefined)) yield `${placeholder} has an option without t`;
  }
}

function* conditionProblems({ signs, measure }: KbPathology, condition?: string): Problems {
  for (const comparison of comparisonsOf(condition)) {
    const sign = signs.find(({ id }) => id === comparison?.name);
    // An unreadable part comes as an empty entry and must be tested before its name is used. The
    // value "none" fits any sign, while a number must be the index of an option: "horn==1" fails
    // for a sign with one option.
    if (!comparison) yield `condition "${condition}" cannot be read`;
    else if (comparison.name === 'size' ? !measure : !sign) yield `condition "${condition}" names nothing`;
    else if (sign && comparison.value !== 'none' && !sign.options[comparison.value])
      yield `condition "${condition}" names no option`;
  }
}

/** The doctor reads the list aloud: a sign's label and an option's must choose that option. */
function* speechProblems(pathology: KbPathology): Problems {
  // Only signs with keywords of their own are tried. "Рог задний" must set `horn` to 0, so a label
  // that is understood without its option is still a problem.
  for (const { id, label, kw, options } of pathology.signs)
    for (const [i, { c }] of options.entries())
      if (kw && kwParse(pathology, `${label} ${c}`).set[id] !== i) yield `"${label} ${c}" is not understood`;
}

/** One half of a finding's place, such as its bone without the side, belongs into the conclusion too. */
function* conclusionProblems(pathology: KbPathology): Problems {
  const conditions = (pathology.conclusion?.add ?? []).map((one) => comparisonsOf(one.if));
  // Only additions that depend on several comparisons can lose a half; a single comparison is met
  // by its own option.
  const halves = conditions.filter((condition) => condition.length > 1).flat();
  // Replaces the whole selection, defaults included, so that the conclusion depends on the given
  // choice alone.
  const read = (sel: Record<string, number>) => conclusionOf(pathology, { ...replay([], pathology), sel }).text;
  for (const { id, label, options, def } of pathology.signs)
    for (const [i, { c }] of options.entries()) {
      const isHalf = halves.some((half) => half?.name === id && half.value === i);
      // If choosing the half changes nothing against an empty selection, the conclusion is silent
      // about it. The default option is exempt.
      if (isHalf && i !== def && read({ [id]: i }) === read({})) yield `the conclusion loses "${label} ${c}"`;
    }
}

/**
 * Checks one pathology against its region and the templates that the region serves. The region is
 * needed because a spoken name is tried in competition with the names of all its other
 * pathologies.
 */
function* pathologyProblems(pathology: KbPathology, region: KbRegion, served: ReportTemplate[]): Problems {
  const { id, say, section, signs, text, short, conclusion = {}, remind = [] } = pathology;
  const titles = served.flatMap(({ sections }) => sections.flatMap(({ t, aliases = [] }) => [t, ...aliases]));
  // An option may name a section of its own, which must exist just like the pathology's.
  for (const title of [section, ...signs.flatMap(({ options }) => options.flatMap((option) => option.section ?? []))])
    if (!titles.includes(title)) yield `section "${title}" is in none of the region's templates`;

  if (say.length === 0) yield 'say is empty';
  yield* notNormalised('say', say);
  // A pathology with a range is tried with a size inside it, as others may share its name. The
  // upper bound is exclusive, so `below` 10 gives "9 мм", while `from` 10 gives "10 мм".
  const { from, below } = pathology.range ?? {};
  const size = below ? ` ${below - 1} мм` : from ? ` ${from} мм` : '';
  for (const phrase of say) {
    // Already reported above, and a second message would only repeat the cause.
    if (normalize(phrase) !== asSaid(phrase)) continue;
    // With "большой разрыв" on one pathology and "разрыв большой" on a later one, both phrases
    // open the earlier, since the order of words doesn't count and the lengths are equal.
    const opened = findPathology(region, phrase + size);
    if (opened !== id) yield `say "${phrase}" opens ${opened}`;
  }

  yield* repeated(
    'sign',
    signs.map((sign) => sign.id),
  );
  for (const sign of signs) yield* within(`sign ${sign.id}`, signProblems(sign));

  yield* speechProblems(pathology);
  yield* conclusionProblems(pathology);

  if (!text) yield 'text is missing';
  yield* within('text', placeholderProblems(pathology, text));
  yield* within('short', placeholderProblems(pathology, short));
  // Nothing is chosen here, so any text that comes out is stated without the doctor's word. In
  // "Мениск отёчен. Разрыв {horn}." the first sentence depends on no sign and is caught.
  for (const isShort of [false, true]) {
    const unasked = readyText(pathology, { ...replay([], pathology), short: isShort });
    if (unasked) yield `"${unasked}" would enter the report unconfirmed`;
  }
  // Either `{horn}` or a form such as `{horn.short}` keeps the sign.
  for (const sign of signs)
    if (short && !short.includes(`{${sign.id}}`) && !short.includes(`{${sign.id}.`)) yield `short loses ${sign.id}`;

  for (const { unless } of signs) yield* conditionProblems(pathology, unless);
  const conditionals = [...(conclusion.add ?? []), ...(conclusion.recIf ?? []), ...remind];
  for (const conditional of conditionals) yield* conditionProblems(pathology, conditional.if);
  // The additions are missing while their signs are not chosen.
  if (/ (в|по|на|с|на уровне|с уровня)$/.test(conclusion.base ?? '')) yield 'the conclusion may end in a preposition';
  const plainTexts = [
    conclusion.base ?? '',
    ...(conclusion.rec ?? []),
    ...conditionals.map(({ t }) => t),
    ...signs.flatMap(({ options }) => options.map(({ t = '' }) => t)),
  ];
  for (const plain of plainTexts) if (/[{}]/.test(plain)) yield `"${plain}": placeholders work only in text and short`;
}

function* limitProblems(entry: { only?: string[] }, served: ReportTemplate[]): Problems {
  yield* notLowerCase('only', entry.only);
  if (!served.some(({ name }) => forTpl(entry, name))) yield "only fits none of the region's templates";
}

/**
 * How many variants of a section are tried. Options of a choice past this number are not looked
 * at, so it must grow with the longest choice in the templates.
 */
const MOST_OPTIONS = 5;

/** The sentences of a section's text, with each option of its choices. */
const sentencesWithOptions = ({ x }: TemplateSection): string[] =>
  Array.from({ length: MOST_OPTIONS }, (_, i) =>
    x.replace(/[⟦⟧]/g, '').replace(/⟨([^⟩]*)⟩/g, (_choice, options: string) => {
      // A choice with fewer options falls back on its first: "a|b" gives a, b, a, a, a. The
      // repeated sentences are dropped later by the set.
      const all = options.split('|');
      return all[i] ?? all[0]!;
    }),
  ).flatMap(sentencesOf);

/** What a template says of a healthy patient, and the names of its sections, belong into the text. */
function* templateProblems(region: KbRegion, served: ReportTemplate[], templates: ReportTemplate[]): Problems {
  for (const { sections } of served)
    for (const name of sections.flatMap(({ t, aliases = [] }) => [t, ...aliases])) {
      // The sections are passed along so that the words can be taken for a heading, as they would
      // be in a report.
      const opened = findPathology(region, name, { sections });
      if (opened) yield `section name "${name}" opens ${opened}`;
    }
  // Takes all templates, not only those served. Where the conclusion says that nothing was found,
  // every sentence counts as normal; elsewhere only those that say so themselves.
  const sentences = templates.flatMap(({ sections }) => {
    const isNormal = sections.some(({ k, x }) => k === 'concl' && / не выявлено/.test(x));
    return sections.flatMap(sentencesWithOptions).filter((sentence) => isNormal || saysNormal(sentence));
  });
  for (const sentence of new Set(sentences)) {
    const opened = findPathology(region, sentence);
    if (opened) yield `"${sentence}" of a template opens ${opened}`;
  }
}

function* problemsOf(region: KbRegion, kb: KnowledgeBase, templates: ReportTemplate[]): Problems {
  const { groups, match, aliases, pathologies, std = [], check } = region;
  for (const group of groups)
    if (!templates.some((template) => template.group === group)) yield `group "${group}" has no template`;
  // The base must already hold this region, or no template can lead to it. Each section of its
  // pathologies would then be reported as missing as well.
  const served = templates.filter(({ group, name }) => regionOf(kb, group, name)?.region === region.region);
  if (served.length === 0) yield 'no template leads to this region';
  yield* notLowerCase('match', match);
  yield* notNormalised('alias', aliases);

  yield* repeated(
    'pathology',
    pathologies.map(({ id }) => id),
  );
  for (const pathology of pathologies) yield* within(pathology.id, pathologyProblems(pathology, region, served));

  yield* templateProblems(region, served, templates);

  yield* repeated(
    'std',
    std.map(({ id }) => id),
  );
  for (const wording of std) {
    const stems = [wording.at, wording.with, wording.far ?? [], wording.no ?? []].flat();
    yield* within(`std ${wording.id}`, limitProblems(wording, served));
    yield* within(`std ${wording.id}`, notLowerCase('stem', stems));
    // The dictation is compared token by token, with its number words in digits.
    for (const stem of stems)
      if (/[^\p{L}\d ]/u.test(stem)) yield `std ${wording.id}: stem "${stem}" may hold only letters, digits and blanks`;
  }
  // Ends the run for a region without a check list, so a check that concerns every region belongs
  // above this line.
  if (!check) return;
  yield* within('check', limitProblems(check, served));
  for (const { kw } of check.items) yield* within('check', notLowerCase('kw', kw));
}

/**
 * Spreading runs the generator to its end, so the author sees all problems at once and not just
 * the first.
 */
export const regionProblems = (region: KbRegion, kb: KnowledgeBase, templates: ReportTemplate[]): string[] => [
  ...problemsOf(region, kb, templates),
];

export const slangProblems = (slang: KnowledgeBase['slang']): string[] => [
  ...notLowerCase('key', Object.keys(slang)),
  ...Object.keys(slang)
    .filter((key) => /[,.;:!?()«»"]|^\s|\s$|\s\s/.test(key))
    .map((key) => `key "${key}" never matches: it holds a mark or a stray blank`),
];
