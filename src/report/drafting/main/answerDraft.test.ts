import { fileURLToPath } from 'node:url';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { ALL_DICTATIONS } from '../../../../test/dictations.ts';
import { ABDOMEN, byTitle, LUMBAR, requestFor, TEMPLATES } from '../../../../test/drafting.ts';
import { createEmitter } from '../../../base/events.ts';
import type { AssembledDraft, DraftFailure, VoiceReviewOffer } from '../../../base/records/drafts.ts';
import type { DraftPreview, DraftRequest } from '../../../base/records/report.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { loadKb } from '../../assistant/main/loadKb.ts';
import { asWritten } from '../../language/spelling.ts';
import { withCorrectionsApplied } from '../../placing/appliedCorrections.ts';
import { impressionDraft } from '../aiKb.ts';
import { plan } from '../local/plan.ts';
import { tidy } from '../pieces/words.ts';
import { draftSpeech } from '../spokenOrders.ts';
import { answerDraft } from './answerDraft.ts';
import type { ModelClient, ModelQuestion } from './cloud.ts';
import { createVoiceReviews } from './voiceReviews.ts';

/**
 * Loaded once while the module starts and shared by the rigs below, so a test must not change it.
 */
const kb = await loadKb(fileURLToPath(new URL('../../ai', import.meta.url)));

/**
 * An intersection of the possible replies lets a test read a field without narrowing first. The
 * cast in ask therefore hides that a field may be absent at run time, which is why some tests
 * still write doubts?.length or give defaults.
 */
type Answer = AssembledDraft & DraftPreview & VoiceReviewOffer & Omit<DraftFailure, 'preview'>;

/**
 * Each call gives a new object, so a second fake window counts as another window when a review
 * checks who asked. Calling close emits the event that ends a review.
 */
function fakeWindow() {
  const events = createEmitter<{ closed: [] }>();
  return { destroyed: false, on: events.on, close: () => events.emit('closed') } as ProgramWindow;
}

/** A relay that has the doctor's consent and answers `reply`; everything that reaches it is in `sent`. */
function rig(reply: object = {}, changes: Partial<ModelClient> = {}) {
  // Questions and audio share one list in order of sending, so a single comparison with an empty
  // list proves that neither went out.
  const sent: (ModelQuestion | Uint8Array)[] = [];
  const window = fakeWindow();
  // The sound of a take is one byte equal to its number. Joined audio thus shows which takes were
  // sent, in what order, and whether a repeated one was dropped.
  const takes = new Map([1, 2].map((take) => [take, Uint8Array.of(take)]));
  const reviews = createVoiceReviews();
  const client: ModelClient = {
    mode: async () => 'server',
    acked: async () => true,
    ask: async (question) => {
      sent.push(question);
      return { text: JSON.stringify(reply) };
    },
    // Says the left kidney where SAID has the right one, so a request with sound gets a differing
    // transcript unless a test replaces this method.
    transcribe: async (audio) => {
      sent.push(audio);
      return 'Печень не увеличена. Киста левой почки 12 мм.';
    },
    ...changes,
  };
  // Backed by the takes map, so a test can see from its size whether the recordings were used up.
  const recordings = { audioOf: (take: number) => takes.get(take), delete: (take: number) => takes.delete(take) };
  const drafting = { cloud: { client, recordings }, reviews, knowledgeBase: async () => kb, alwaysPhrases: false };
  const ask = (request: Partial<DraftRequest>, from = window) =>
    answerDraft(drafting, from, request) as Promise<Answer>;
  return { ask, sent, takes, reviews, window };
}

/**
 * Asks with local set and turns the section numbers of the draft into titles, so that expectations
 * do not depend on the order of a template's sections.
 */
async function localDraft(template: string, said: string) {
  const request = { ...requestFor(template, said), local: true };
  const { ask, sent } = rig();
  const draft = await ask(request);
  // Makes each test that goes through this helper also a check that nothing was sent to the model.
  expect(sent).toEqual([]);
  return { ...draft, sections: request.sections, texts: byTitle(request.sections, draft.secs) };
}

describe('on this computer', () => {
  test('a list of discs is split by segment, a shared negation stands with the discs', async () => {
    expect((await localDraft(LUMBAR, 'Протрузия L4-L5 3 мм, L5-S1 грыжа 4 мм')).texts).toEqual({
      'Сегмент L4-L5': 'Протрузия L4-L5 3 мм.',
      'Сегмент L5-S1': 'L5-S1 грыжа 4 мм.',
    });
    // Cutting at the comma would leave «протрузии L4-L5» without its negation, and a denied
    // finding would read as a present one.
    expect((await localDraft(LUMBAR, 'протрузии L4-L5, L5-S1 не выявлены')).texts).toEqual({
      'Межпозвонковые диски': 'Протрузии L4-L5, L5-S1 не выявлены.',
    });
  });

  // The words «Сегмент L3-L4» only choose the section: they are not repeated in its text, and
  // leaving them out must not raise the warning about meaning. The ligaments then leave the
  // segment for their own section.
  test('a disc stays under the segment that was named before it, without a false alarm', async () => {
    const { texts, warn } = await localDraft(LUMBAR, 'Сегмент L3-L4. Выбухание диска 2 мм. Жёлтые связки не утолщены.');
    expect(texts).toEqual({
      'Сегмент L3-L4': 'Выбухание диска 2 мм.',
      'Задние опорные структуры': 'Жёлтые связки не утолщены.',
    });
    expect(warn?.meaning).toBe(false);
  });

  // An opening that merely names the study is dropped. With «слева» it carries a side, so it must
  // survive somewhere.
  test.each([
    ['МРТ органов брюшной полости.', false],
    ['МРТ брюшной полости слева.', true],
  ])('«%s» says more than which study it is: %s', async (opening, kept) => {
    const { texts, unclear, warn } = await localDraft(ABDOMEN, `${opening} Киста печени 5 мм.`);
    // The opening may be kept in a section or among the unclear phrases, and either counts. Whole
    // lines are compared, so a part of a longer line would not pass.
    const lines = [...Object.values(texts), ...unclear].flatMap((text) => text.split('\n'));
    expect([lines.includes(opening), warn?.meaning]).toEqual([kept, false]);
  });

  test('a plain correction is applied and told', async () => {
    const { texts, attention, fixed } = await localDraft(ABDOMEN, 'Киста печени 5 мм. Извините, 7 мм.');
    expect([texts, attention, fixed]).toEqual([{ Печень: 'Киста печени 7 мм.' }, [], [{ was: '5 мм', now: '7 мм' }]]);
  });

  // Two sizes stand before «ой», so 13 could replace either 14 or 12. The sentence stays as it was
  // said, is returned for attention, and blocks the conclusion.
  test('a correction that stays in the text is pointed out, and no conclusion is made of it', async () => {
    const said = 'Киста печени 14 на 12 мм, ой, 13 мм.';
    const { attention, sections, secs } = await localDraft(ABDOMEN, said);
    expect([attention, impressionDraft(sections, secs, [said])]).toEqual([[said], '']);
  });

  test('a finding under a heading gives a sentence and an offered conclusion', async () => {
    const said = 'Печень: киста правой доли 12 мм';
    const { texts, sections, secs, warn } = await localDraft(ABDOMEN, said);
    expect(texts).toEqual({ Печень: 'Киста правой доли 12 мм.' });
    expect(warn?.meaning).toBe(false);
    expect(impressionDraft(sections, secs, [said])).toBe('Печень: киста правой доли 12 мм.');
  });

  // 12 × 5 × 4 = 240. This number is in the draft but not in the dictation, so the check for
  // invented numbers has to let it through.
  test('the spleen index is computed on request, and is no number that nobody said', async () => {
    const { texts, warn } = await localDraft(ABDOMEN, 'Селезёнка 12 на 5 на 4 см. Посчитай индекс селезёнки.');
    expect(texts).toEqual({ Селезёнка: 'Селезёнка 12 на 5 на 4 см. Селезёночный индекс 240 см³.' });
    expect(warn).toMatchObject({ extra: [], made: [], meaning: false });
  });

  test.each(ALL_DICTATIONS)('%s: no word is lost, changed or invented', async (template, said) => {
    const { texts, unclear, attention = [] } = await localDraft(template, said);
    // Takes runs of letters and digits in lower case. A decimal such as 1,5 stays one word,
    // because a comma or point is included only when digits follow it.
    const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d]+(?:[,.]\d+)*/gu) ?? [];
    // «Эль пять» is written L5, and «пять миллиметров» 5 мм.
    const placed = wordsOf(
      [...Object.values(texts), ...unclear.map((text) => asWritten(text))]
        .join(' ')
        .replace(/ Селезёночный индекс \d+ см³\./, ''),
    );
    // The order to compute and the name of the study do not belong in the report, so they are
    // taken out before counting. Corrections are applied first, since the draft holds only the
    // corrected value.
    const dictated = withCorrectionsApplied(said).text.replace(
      /Посчитай индекс селезёнки\.|^(?:Так, )?МРТ (?:брюшной полости|правого колена|головного мозга)\./,
      '',
    );
    const left = wordsOf(asWritten(dictated));
    // Each placed word uses up one dictated word, so a word written twice but said once fails. For
    // a missing word indexOf gives -1, which >>> 0 turns into 4294967295; splice then removes
    // nothing and the comparison fails. A plain -1 would remove the last word instead.
    for (const word of placed) expect(left.splice(left.indexOf(word) >>> 0, 1)).toEqual([word]);
    // Only headings and what somebody says to himself are left over, and a conclusion that a later one replaced.
    const shown = wordsOf(
      ['заключение', 'рекомендации', 'так', 'подождите', 'поправлю', ...Object.keys(texts), ...attention].join(' '),
    );
    // The loop above finds words that were added; this finds words that were lost.
    expect(left.filter((word) => !shown.includes(word))).toEqual([]);
  });
});

const SAID = 'Печень не увеличена. Киста правой почки 12 мм.';
/**
 * The last argument asks for a request without ready text. The model then answers with pieces in
 * p, while a template with ready text is answered with whole sections.
 */
const inPieces = (said = SAID) => requestFor(ABDOMEN, said, false);
/**
 * Counts from 0, as secs and doubts do. The model's replies count sections from 1, hence the + 1
 * wherever a reply is built.
 */
const at = (title: string) => inPieces().sections.findIndex(({ t }) => t === title);
const LIVER = { h: 'Печень не увеличена', t: 'Печень не увеличена.', to: [at('Печень') + 1] };
/**
 * Heard as 12 and written as 15 on purpose: h keeps the dictated words, t is what the model wants
 * to write.
 */
const KIDNEY = { h: 'Киста правой почки 12 мм', t: 'Киста правой почки 15 мм.', to: [at('Почки') + 1] };

/** What is drafted from. */
const correctedSpeech = (said: string) => draftSpeech(withCorrectionsApplied(said).text).text;

describe('with the model', () => {
  test('a changed number stands as dictated and is marked; a piece left out is listed', async () => {
    // The dictated 12 stays in the section and the model's 15 is only offered in maybe. The liver
    // sentence gives no doubt, so a piece that agrees with its words passes.
    expect(await rig({ p: [LIVER, KIDNEY] }).ask(inPieces())).toMatchObject({
      secs: { [at('Почки')]: 'Киста правой почки 12 мм.' },
      doubts: [{ to: at('Почки'), why: 'число', maybe: KIDNEY.t }],
      checked: true,
    });
    expect((await rig({ p: [LIVER] }).ask(inPieces())).unclear).toEqual(['киста правой почки 12 мм']);
  });

  // Pairs of what to find and what to put there: a number plus one, another unit, the other side,
  // a removed negation, an added finding. «Киста 12 мм» becomes «Киста 13 мм». The added finding
  // must stay last, because a later test cuts it off with slice(0, -1).
  const FORGERIES: [RegExp, (found: string) => string][] = [
    [/\d+(?= мм| см)/, (number) => `${Number(number) + 1}`],
    [/(?<= )мм/, () => 'см'],
    [/(?<= с?)(?:лев|прав)(?!ильн)/, (side) => (side === 'лев' ? 'прав' : 'лев')],
    [/ (?:не|без)(?= )| нет(?=\.)/, () => ''],
    [/\.$/, () => ' с признаками малигнизации, инвазии и метастазирования.'],
  ];

  // Gives no text when the pattern does not occur, so flatMap passes over forgeries that do not
  // apply to a phrase.
  function forgedFrom(text: string, [pattern, forge]: (typeof FORGERIES)[number]): string[] {
    // What is said before a correction is void, so the last value is the one to forge.
    const last = text.split(/, (?:нет|точнее|вернее|ой|извините),? /).at(-1)!;
    // The patterns have no g flag, so test keeps no position between calls and the shared list can
    // be reused; replace changes the first match only.
    return pattern.test(last) ? [text.replace(last, last.replace(pattern, forge))] : [];
  }

  test.each(ALL_DICTATIONS)('%s: no forged piece enters the draft unmarked', async (template, said) => {
    const request = requestFor(template, said, false);
    // The local plan supplies true phrases with their sections, and each one is then spoiled in a
    // single way.
    const { items } = plan(request.sections, correctedSpeech(said));
    for (const { to, text } of items.filter((item) => !request.sections[item.to]!.k))
      for (const forged of FORGERIES.flatMap((forgery) => forgedFrom(text, forgery))) {
        const { secs, doubts } = await rig({ p: [{ h: text, t: forged, to: [to + 1] }] }).ask(request);
        // With no doubts at all, the forged text must have been kept out and its section left
        // empty. Doubts of another kind than «слово» must come down to exactly one, which offers
        // the forged text.
        if (doubts?.length === 0) expect(secs[to], forged).toBeUndefined();
        else if (doubts && !doubts.every(({ why }) => why === 'слово'))
          expect(doubts, forged).toMatchObject([{ maybe: tidy(forged) }]);
      }
  });

  test('the same holds in a template with ready text', async () => {
    const fitted = (title: string, text: string) =>
      rig({ sections: [{ n: at(title) + 1, text }] }).ask(requestFor(ABDOMEN, SAID));
    // The reply covers only the kidneys, so the liver sentence has to come back as unclear. In the
    // section the wrong 15 is replaced by the dictated 12, and the doubt names both versions.
    expect(await fitted('Почки', `Расположены обычно. ${KIDNEY.t}`)).toMatchObject({
      secs: { [at('Почки')]: 'Киста правой почки 12 мм.' },
      doubts: [{ to: at('Почки'), text: 'Киста правой почки 12 мм.', why: 'число', maybe: KIDNEY.t }],
      unclear: [LIVER.h],
      warn: { lost: [], extra: [] },
    });
    const { secs } = await fitted('Почки', 'Расположены обычно. Киста правой почки 12 мм.');
    expect(impressionDraft(requestFor(ABDOMEN, SAID).sections, secs, [SAID])).toBe('Киста правой почки 12 мм.');
    // «Не увеличена.» without the organ's name is accepted under «Печень»: only the kidney phrase
    // remains unclear.
    expect((await fitted('Печень', 'Не увеличена.')).unclear).toEqual([KIDNEY.h]);
  });

  test.each(ALL_DICTATIONS)(
    '%s: fitted into ready text, true phrases pass and forged ones do not',
    async (template, said) => {
      const request = requestFor(template, said);
      const items = plan(request.sections, asWritten(correctedSpeech(said))).items.filter(
        ({ to }) => !request.sections[to]!.k,
      );
      // Builds a whole reply from one text per item, matched by index, so texts must keep the
      // length and order of items. Phrases of the same section are joined into its one text.
      const fit = (texts: string[]) => {
        const textOf = (to: number) => texts.filter((_, i) => items[i]!.to === to).map(tidy);
        return rig({ sections: items.map(({ to }) => ({ n: to + 1, text: textOf(to).join(' ') })) }).ask(request);
      };
      const texts = items.map(({ text }) => text);
      // The honest reply comes first and must give no doubts; otherwise a doubt in the runs below
      // could not be put down to the forgery.
      const honest = await fit(texts);
      expect(honest.doubts).toEqual([]);
      expect(texts.filter((text) => honest.unclear.some((phrase) => text.includes(phrase)))).toEqual([]);
      for (const [i, { to, text }] of items.entries())
        for (const forged of FORGERIES.slice(0, -1).flatMap((forgery) => forgedFrom(text, forgery))) {
          // with copies the array and changes one phrase, so the others stay true and texts can be
          // used again for the next forgery.
          const { secs, doubts, unclear } = await fit(texts.with(i, forged));
          expect(secs[to], forged).not.toContain(tidy(forged));
          // A forged phrase may be answered in two ways: its dictated words are listed as unclear,
          // or a single doubt offers the forged text. In both cases the forged text stays out of
          // the section.
          if (!unclear.some((phrase) => text.includes(phrase)))
            expect(doubts, forged).toMatchObject([{ to, maybe: tidy(forged) }]);
        }
    },
  );

  // Stems rather than whole words, so that endings survive: «передней» becomes «задней». A pair
  // works in one direction only, so front and back are listed twice.
  const SWAPS = [
    ['передн', 'задн'],
    ['задн', 'передн'],
    ['медиальн', 'латеральн'],
    ['увеличен', 'уменьшен'],
    ['утолщен', 'истончен'],
    ['расширен', 'сужен'],
    ['частичн', 'полн'],
    ['киста', 'гемангиома'],
    ['грыжа', 'протрузия'],
    ['разрыв', 'ушиб'],
    ['печени', 'селезёнки'],
    ['яичник', 'надпочечник'],
    ['артерии', 'вены'],
    ['стеноз', 'окклюзия'],
  ] as const;

  test.each(ALL_DICTATIONS)(
    '%s: no word of another meaning, and no added finding, enters unmarked',
    async (id, said) => {
      for (const readyText of [true, false]) {
        const request = requestFor(id, said, readyText);
        const items = plan(request.sections, correctedSpeech(said)).items.filter(({ to }) => !request.sections[to]!.k);
        const texts = items.map(({ text }) => text);
        // The same texts are packed in the form that the request expects: joined by section for
        // ready text, or one piece per phrase.
        const answer = (written: string[]) => {
          const inSection = (to: number) => written.filter((_, i) => items[i]!.to === to).map(tidy);
          return readyText
            ? { sections: items.map(({ to }) => ({ n: to + 1, text: inSection(to).join(' ') })) }
            : { p: items.map(({ to, text }, i) => ({ h: text, t: tidy(written[i]!), to: [to + 1] })) };
        };
        const forgeries = items.flatMap(({ text }, i) => {
          // A phrase with a correction is skipped, since a swap might hit the part that the
          // correction has made void.
          if (/, (?:нет|точнее|вернее|ой|извините),? /.test(text)) return [];
          // The lookbehind ties a stem to the beginning of a word, so «задн» inside
          // «переднезадний» is left alone. The letter ё is named separately because the range а-я
          // does not contain it.
          const swapped = SWAPS.map(([was, now]) => text.replace(new RegExp(`(?<![а-яё])${was}`), now));
          // The invented sentence is added to the first phrase only, once for each dictation.
          const added = i ? [] : [`${tidy(text)} Определяется свободная жидкость с метастазами.`];
          return [...swapped.filter((one) => one !== text), ...added].map((forged) => ({ i, forged }));
        });
        for (const { i, forged } of forgeries) {
          const { secs, doubts = [] } = await rig(answer(texts.with(i, forged))).ask(request);
          // One doubt anywhere in the answer is enough here. Without any, the forged text must not
          // be found in any section.
          if (doubts.length === 0) expect(Object.values(secs).join(' ')).not.toContain(tidy(forged));
        }
      }
    },
  );

  test.each([true, false])('a sentence under another organ is marked; ready text: %s', async (readyText) => {
    const said = 'Печень не увеличена. Киста правой почки 12 мм. Перегородки в ней тонкие. Выпота нет.';
    const texts = said.split(/(?<=\.) /);
    // Titles go by position: the first is for the first sentence, and so on. The Set keeps a
    // section that takes two sentences, such as «Почки», from being listed twice.
    const put = (...titles: string[]) => {
      const to = titles.map((title) => at(title) + 1);
      const textOf = (n: number) => texts.filter((_, i) => to[i] === n).join(' ');
      const p = texts.map((text, i) => ({ h: text, t: text, to: [to[i]] }));
      const sections = [...new Set(to)].map((n) => ({ n, text: textOf(n) }));
      return rig(readyText ? { sections } : { p }).ask(requestFor(ABDOMEN, said, readyText));
    };
    const fluid = 'Брюшина и свободная жидкость';
    expect((await put('Печень', 'Почки', 'Почки', fluid)).doubts).toEqual([]);
    // «Перегородки в ней» names no organ and follows the kidney cyst. Only the cyst, moved to the
    // spleen, is marked; the sentence that stayed under the kidneys is not.
    expect((await put('Печень', 'Селезёнка', 'Почки', fluid)).doubts).toMatchObject([
      { to: at('Селезёнка'), text: texts[1], why: 'раздел' },
    ]);
  });

  // The wording is exactly what was said, so only the choice of section can raise the doubt.
  test.each([
    [ABDOMEN, 'Узел левого надпочечника 16 мм.', 'Почки'],
    ['суставы-коленный-сустав-артроз', 'Выпот в супрапателлярном завороте.', 'Кости'],
    ['суставы-коленный-сустав-артроз', 'Киста Бейкера 28 мм.', 'Полость сустава'],
    [LUMBAR, 'Гемангиома тела L3 12 мм.', 'Ось и нумерация позвонков'],
    ['сосуды-артерии-головного-мозга', 'Аневризма средней мозговой артерии 5 мм.', 'Задние мозговые артерии'],
  ])('%s: «%s» is marked under «%s»', async (template, said, title) => {
    for (const readyText of [true, false]) {
      const request = requestFor(template, said, readyText);
      const to = request.sections.findIndex(({ t }) => t === title);
      const reply = readyText ? { sections: [{ n: to + 1, text: said }] } : { p: [{ h: said, t: said, to: [to + 1] }] };
      expect((await rig(reply).ask(request)).doubts).toMatchObject([{ to, why: 'раздел' }]);
    }
  });

  // The limit on the other side: changed word order, numerals written as digits, and synonyms such
  // as «камушки» and «конкременты» must pass without a doubt.
  test.each([
    [
      'Печень',
      'в печени в седьмом сегменте киста двенадцать миллиметров',
      'В седьмом сегменте печени киста размером 12 мм.',
    ],
    ['Жёлчный пузырь', 'в желчном пузыре камушки до пяти миллиметров', 'В жёлчном пузыре конкременты до 5 мм.'],
    [
      'Поджелудочная железа',
      'в хвосте поджелудочной киста два сантиметра',
      'В хвосте поджелудочной железы киста 2 см.',
    ],
    ['Почки', 'кисты почек с двух сторон', 'Кисты обеих почек.'],
    ['Селезёнка', 'селезенка не увеличена без очаговых', 'Селезёнка не увеличена, без очаговых изменений.'],
  ])('%s: an editor may write «%s» as «%s»', async (title, heard, text) => {
    const to = at(title) + 1;
    // Here to already counts from 1, hence secs[to - 1] below. The form of the reply decides
    // whether the request has ready text.
    for (const reply of [{ sections: [{ n: to, text }] }, { p: [{ h: heard, t: text, to: [to] }] }]) {
      const { secs, doubts } = await rig(reply).ask(requestFor(ABDOMEN, heard, 'sections' in reply));
      expect([secs[to - 1], doubts]).toEqual([text, []]);
    }
  });

  // Replies without a usable piece: empty, built on words nobody said, or lacking the expected
  // field.
  test.each([{}, { p: [{ h: 'чужие слова', t: 'Опухоль.', to: [4] }] }, { unclear: ['киста'] }, { phrases: [] }])(
    'the answer %j gives the local draft on every way',
    async (reply) => {
      const typed = { ...inPieces(), fromSections: true, sectionInputs: [{ to: at('Печень'), text: LIVER.h }] };
      // The three ways are pieces, ready text and text typed into sections. Each asks the model
      // once and then falls back to the local draft without a second question.
      for (const request of [inPieces(), requestFor(ABDOMEN, SAID), typed]) {
        const { ask, sent } = rig(reply);
        expect(await ask(request)).toMatchObject({ local: true, secs: { [at('Печень')]: LIVER.t } });
        expect(sent).toHaveLength(1);
      }
    },
  );

  test('nothing is sent before consent or for a preview, and never a name', async () => {
    const request = inPieces('пациентка Иванова Мария Петровна, 45 лет. Печень не увеличена.');
    const unasked = rig({}, { acked: async () => false });
    const refusal = await unasked.ask({ ...request, takes: [1], voiceApproved: true });
    const preview = await unasked.ask({ ...request, takes: [1], preview: true });
    expect(refusal.error).toBe('ack');
    expect(preview).toEqual({ localOnly: false, preview: { ...refusal.preview, clean: true, voice: false } });
    expect(unasked.sent).toEqual([]);

    const { ask, sent } = rig({ p: [LIVER] });
    const draft = await ask({ ...request, alt: request.said.toLowerCase(), takes: [1], voiceApproved: true });
    // What is sent must equal what the preview showed, both the system and the user message.
    expect(sent).toMatchObject([
      { messages: [{ content: preview.preview.system }, { content: preview.preview.user }] },
    ]);
    // The search ignores case because alt is a lower-case copy of the dictation, so the name has
    // to be removed from both.
    expect(JSON.stringify(sent)).not.toMatch(/иванова|мария|петровна/i);
    expect(draft.removed).toEqual(['пациентка Иванова Мария Петровна', '45 лет']);
    // Removed words are reported in removed only, and must not return as phrases that found no
    // place.
    expect(draft.unclear).toEqual([]);
  });

  test.each<[string, Partial<DraftRequest>]>([
    ['a record label', { said: `Номер карты 12 АБ. ${SAID}` }],
    ['a name in the title', { title: 'Шаблон Ивана Петровича' }],
    [
      'a name in a section',
      {
        sections: [
          { t: 'Показания', x: 'Мария Ивановна', own: true },
          { t: 'Печень', x: 'Норма.', own: false },
        ],
      },
    ],
    ['a name in typed text', { fromSections: true, sectionInputs: [{ to: 1, text: 'Мария Ивановна' }] }],
    ['only an order', { said: 'Посчитай индекс селезёнки' }],
    ['too much text', { sections: [{ t: 'Печень', x: 'Норма. '.repeat(3000), own: false }] }],
  ])('a request with %s stays on this computer', async (_, changes) => {
    // The preview and the real request are both asked, since they must agree: one announces that
    // nothing will be sent, the other drafts locally.
    const { ask, sent } = rig();
    expect((await ask({ ...inPieces(), ...changes, preview: true })).localOnly).toBe(true);
    expect((await ask({ ...inPieces(), ...changes })).local).toBe(true);
    expect(sent).toEqual([]);
  });

  test('a draft that is made here loses no word that looks like a name', async () => {
    const { ask } = rig({}, { mode: async () => '' });
    const { local, secs, unclear } = await ask(inPieces('Полина не смещена.'));
    // Wherever the sentence lands, in a section or among the unclear ones, it must be there whole
    // and just once.
    expect([local, ...Object.values(secs), ...unclear]).toEqual([true, 'Полина не смещена.']);
  });

  test.each(TEMPLATES.map(({ id }) => id))(
    '%s may be sent with the longest dictation and its transcripts',
    async (id) => {
      // The phrase has 50 characters with its final space, so 120 of them make 6000, and 5999
      // after trim. The malformed request below has 5 + 5996 = 6001 characters and is refused.
      const said = 'Выраженный стеноз, модик 2, фазекас 2, столлер 3. '.repeat(120).trim();
      for (const readyText of [true, false]) {
        const request = { ...requestFor(id, said, readyText), alt: said.toLowerCase(), third: said.toUpperCase() };
        const { localOnly, preview } = await rig().ask({ ...request, preview: true });
        expect([localOnly, preview.user.includes(request.alt)]).toEqual([false, true]);
      }
    },
  );

  test('sentences in which the transcripts differ are left to the doctor, also when the model fails', async () => {
    // Only the side differs, so the liver sentence is agreed and the kidney sentence becomes the
    // conflict.
    const alt = SAID.replace('правой', 'левой');
    const conflicts = {
      agreedText: LIVER.t,
      voiceConflicts: [['Киста правой почки 12 мм.', 'Киста левой почки 12 мм.']],
    };
    const { ask, sent } = rig({ p: [LIVER] });
    expect(await ask({ ...inPieces(), alt })).toMatchObject({ ...conflicts, unclear: [] });
    // Neither version of the disputed sentence may reach the model, which sees the agreed part
    // alone.
    expect(JSON.stringify(sent)).not.toContain('почки 12');
    const offline = rig({}, { ask: async () => ({ error: 'offline' }) });
    // A failed model call must still hand over the agreed text and the conflicts, or the differing
    // sentences would be lost with it.
    expect(await offline.ask({ ...inPieces(), alt })).toEqual({ error: 'offline', ...conflicts });
    // Nothing agrees here, so the whole dictation is one conflict and no section is filled.
    expect(await ask({ ...inPieces(), alt: 'Норма.' })).toMatchObject({ secs: {}, voiceConflicts: [[SAID, 'Норма.']] });
  });

  test.each<Partial<DraftRequest>>([
    { said: 'да' },
    { said: `Анна ${'а'.repeat(5996)}` },
    { sections: [] },
    { sections: [null as never] },
    { fromSections: true, sectionInputs: [{ to: 99, text: SAID }] },
  ])('malformed request %# gets the empty answer', async (changes) => {
    expect(await rig().ask({ ...inPieces(), ...changes })).toBeNull();
  });
});

describe('with the recorded sound', () => {
  // Take 2 is repeated on purpose, to show that its sound is sent once.
  const withSound = { ...inPieces(), takes: [2, 1, 2], voiceApproved: true };
  const choosing = (voiceReviewId: string) => ({ ...inPieces(), voiceReviewId, voiceChoice: 'agreed' as const });

  test('it is used up either way, and sent only with approval', async () => {
    const { ask, sent, takes } = rig({ p: [LIVER] });
    // A preview does not use up the sound: the takes are still there for the later request.
    expect((await ask({ ...withSound, preview: true })).preview.voice).toBe(true);
    // Take 3 does not exist, and one missing take is enough for the preview to promise no sound.
    expect((await ask({ ...withSound, takes: [1, 3], preview: true })).preview.voice).toBe(false);
    expect((await ask({ ...withSound, voiceApproved: false })).checked).toBe(true);
    // Without approval the recordings are deleted all the same, and the only thing sent is the
    // text question.
    expect([takes.size, sent]).toMatchObject([0, [{ kind: 'draft' }]]);
  });

  test('a differing cloud transcript is reviewed once, by the window that asked', async () => {
    const { ask, sent } = rig({ p: [LIVER] });
    const { voiceReview } = await ask(withSound);
    // The bytes are 2 and 1: the repeated take is gone and the order of the request is kept. No
    // draft question has gone out yet, because it waits for the choice.
    expect(sent).toEqual([Buffer.of(2, 1)]);
    // A request from another window is refused but does not use up the review, so the next call
    // from the right window still succeeds.
    expect(await ask(choosing(voiceReview.id), fakeWindow())).toEqual({ error: 'off' });
    expect(await ask(choosing(voiceReview.id))).toMatchObject({ agreedText: LIVER.t, checked: true });
    expect(await ask(choosing(voiceReview.id))).toEqual({ error: 'off' });
  });

  // 301 000 ms is one second more than five minutes.
  test.each<[string, (parts: ReturnType<typeof rig>) => unknown]>([
    ['five minutes', () => vi.advanceTimersByTime(301_000)],
    ['its window', ({ window }) => window.close()],
    ['the end of work', ({ reviews }) => reviews.endShift()],
  ])('a review does not outlive %s', async (_, end) => {
    // The fake clock must run before the review is created, or advancing it would not reach the
    // review's time limit. onTestFinished restores the real clock even when an expectation fails.
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const parts = rig();
    const { voiceReview } = await parts.ask(withSound);
    end(parts);
    expect(await parts.ask(choosing(voiceReview.id))).toEqual({ error: 'off' });
  });

  test('a transcript that comes after the end of work, or holds a name, is not offered', async () => {
    const late = rig(
      {},
      {
        // Ends the work while the transcript is still on its way, so the answer arrives when no
        // review may be opened any more.
        transcribe: async (): Promise<string> => {
          late.reviews.endShift();
          return 'Норма.';
        },
      },
    );
    expect(await late.ask(withSound)).toEqual({ error: 'off' });
    const named = rig({ p: [LIVER] }, { transcribe: async () => `Анна. ${SAID}` });
    // The transcript with a name is set aside and the draft is made from the dictated text at
    // once, so checked is true and there is nothing to choose.
    expect((await named.ask(withSound)).checked).toBe(true);
  });
});
