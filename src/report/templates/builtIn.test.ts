/*
 * Checks the ready report texts against what the rest of the program expects to find in them. The
 * ids, groups and section titles are read straight from the JSON. The wording of variants,
 * headings, slots and choices is checked in the finished list, after `builtIn.ts` has put its
 * words in. Most failures name the template's id, as the same assertion runs over many of them.
 */
import { expect, test } from 'vitest';
import { builtInTemplates } from './builtIn.ts';
import headings from './headings.json';
import templates from './templates.json';
import variants from './variants.json';

interface Section {
  t: string;
  x: string;
  k?: string;
  aliases?: string[];
}

/**
 * An unknown id gives an empty list, so that a missing template fails in the assertion that names
 * it and not here.
 */
const sectionsOf = (id: string): Section[] => templates.find((template) => template.id === id)?.sections ?? [];

/** The templates that a dictation switches to, with the groups that the guess and the knowledge base look for. */
const PICKED: [id: string, group: string][] = [
  ['позвоночник-пояснично-крестцовый-отдел-мр-миелография', 'Позвоночник'],
  ['позвоночник-краниовертебральный-переход', 'Позвоночник'],
  ['суставы-кпс-норма', 'Суставы'],
  ['позвоночник-крестцово-копчиковый-отдел', 'Позвоночник'],
  ['позвоночник-пояснично-крестцовый-отдел', 'Позвоночник'],
  ['мягкие-ткани-мягкие-ткани-шеи-норма', 'Мягкие ткани'],
  ['сосуды-артерии-шеи', 'Сосуды'],
  ['позвоночник-шейный-отдел', 'Позвоночник'],
  ['позвоночник-грудной-отдел', 'Позвоночник'],
  ['плечевое-сплетение-норма', 'Плечевое сплетение'],
  ['суставы-лучезапястный-сустав-артроз', 'Суставы'],
  ['суставы-кисть-норма', 'Суставы'],
  ['суставы-локтевой-сустав-норма', 'Суставы'],
  ['суставы-плечевой-сустав-артроз', 'Суставы'],
  ['суставы-коленный-сустав-артроз', 'Суставы'],
  ['суставы-голеностопный-сустав-артроз', 'Суставы'],
  ['суставы-стопа-артроз', 'Суставы'],
  ['суставы-тазобедренные-суставы-артроз', 'Суставы'],
  ['суставы-внчс-норма', 'Суставы'],
  ['суставы-гкс-норма', 'Суставы'],
  ['гипофиз-норма', 'Гипофиз'],
  ['орбиты-норма', 'Орбиты'],
  ['пазухи-носа-норма', 'Пазухи носа'],
  ['головной-мозг-височные-кости', 'Головной мозг'],
  ['сосуды-вены-и-синусы', 'Сосуды'],
  ['сосуды-артерии-головного-мозга', 'Сосуды'],
  ['головной-мозг-норма', 'Головной мозг'],
  ['малый-таз-предстательная-железа-мультипараметрия', 'Малый таз'],
  ['малый-таз-женский-норма', 'Малый таз'],
  ['мягкие-ткани-перианальная-область-патология2', 'Мягкие ткани'],
  ['малый-таз-мужской-норма', 'Малый таз'],
  ['брюшная-полость-норма', 'Брюшная полость'],
  ['молочные-железы-и-средостение-молочные-железы-после-имплантации-норма', 'Молочные железы и средостение'],
  ['молочные-железы-и-средостение-средостение', 'Молочные железы и средостение'],
  ['мягкие-ткани-мышцы-нижних-конечностей-норма', 'Мягкие ткани'],
  ['всё-тело-скрининг', 'Всё тело'],
];

test('every template that a dictation can name is there, in its group', () => {
  // A map keeps one entry for a repeated id, so a size equal to the number of templates proves
  // that no id occurs twice.
  const groups = new Map(templates.map(({ id, group }) => [id, group]));
  expect(groups.size).toBe(templates.length);
  // An id that is gone is paired with undefined, and the difference shows which one it was.
  expect(PICKED.map(([id]) => [id, groups.get(id)])).toEqual(PICKED);
});

// A draft keeps the sentences that the doctor did not speak of, so they must not assert a disease.
test('a template that a dictation switches to concludes nothing pathological, whatever its id says', () => {
  // A template without a conclusion fails as well, since undefined contains no text.
  for (const [id] of PICKED) expect(sectionsOf(id).find(({ k }) => k === 'concl')?.x, id).toContain('не выявлено');
});

test.each([
  [
    'позвоночник-пояснично-крестцовый-отдел-мр-миелография',
    'Методика, Показания, Сравнение, Ось и нумерация позвонков, Тела позвонков и замыкательные пластинки, ' +
      'Сегмент L4-L5, Сегмент L5-S1, Конус и корешки конского хвоста, Задние опорные структуры, Крестцовый отдел, ' +
      'Паравертебральные мягкие ткани, МР-миелография',
  ],
  ['позвоночник-крестцово-копчиковый-отдел', 'Крестцовый отдел, Крестцовый канал'],
  ['брюшная-полость-норма', 'Печень, Селезёнка'],
])('%s has the sections that the routing rules name', (id, titles) => {
  // Order and further sections don't matter here. The titles are split at a comma with a space, so
  // a title in this table can't contain one.
  expect(sectionsOf(id).map(({ t }) => t)).toEqual(expect.arrayContaining(titles.split(', ')));
});

test('a variant says all that it says otherwise, and nothing of what it replaces', () => {
  for (const { id, instead } of variants) {
    const text = builtInTemplates
      .find((one) => one.id === id)!
      .sections.map(({ x }) => x)
      .join('\n');
    // The new words are taken out before the old ones are looked for, because they may contain
    // them. With «сустав» replaced by «сустав и кость», the text rightly still has «сустав» inside
    // the longer phrase. What remains after that is a place the replacement missed: `replace`
    // changes just the first occurrence in each section.
    for (const [words, others] of instead) {
      expect(text, id).toContain(others);
      expect(text.replaceAll(others!, ''), id).not.toContain(words);
    }
  }
});

test('a study of more than the region that is described says so in its heading', () => {
  const methods = builtInTemplates.map(({ sections }) => sections[0]!.x);
  // `replace` leaves a text without the expected words as it was and reports nothing. A heading
  // that was never extended would therefore pass unnoticed but for this search in the first
  // sections.
  for (const [, , more] of headings) expect(methods.some((text) => text.includes(`${more} выполнена ⟨`))).toBe(true);
});

test('no name leads to two sections, and slots and choices are well formed', () => {
  for (const { id, sections } of builtInTemplates) {
    // Compared in lower case, which is stricter than the filter in `made`: that one takes names
    // differing in case for two.
    const names = sections.flatMap(({ t, aliases = [] }) => [t, ...aliases]).map((name) => name.toLowerCase());
    expect(new Set(names).size, id).toBe(names.length);
    // Exactly one of each, in this order. Sections without a `k` drop out of the list.
    expect(
      sections.flatMap(({ k }) => k ?? []),
      id,
    ).toEqual(['concl', 'rec']);
    // Whatever is well formed is removed first, and then no bracket or bar may be left. «⟦4,5 мм⟧»
    // and the empty «⟦ мм⟧» vanish, while «⟦5⟧» has no unit and stays. «⟨да|нет⟩» vanishes, while
    // «⟨да||нет⟩» has an empty choice and stays.
    for (const { x } of sections)
      expect(x.replace(/⟦[\d,×]* (мм|см)⟧|⟨[^⟨⟩|]+(\|[^⟨⟩|]+)*⟩/g, ''), id).not.toMatch(/[⟦⟧⟨⟩|]/);
  }
});
