/** Asks the model for the assistant. Words that may name a patient are never sent. */
import * as v from 'valibot';
import type { Advice, AssistantAnswer, PhraseReading } from '../../../base/records/assistant.ts';
import type { ChatMessage } from '../../../base/records/drafts.ts';
import type { Program } from '../../../shell/main/program.ts';
import { cloudClientOf } from '../../cloud/main/cloudClient.ts';
import { unknownWords } from '../../drafting/main/unknownWords.ts';
import { find } from '../../drafting/personalData.ts';
import { checkAdvice, checkReply, checkStyle, knownOptions } from './checkAnswers.ts';
import { knowledgeBaseOf } from './knowledgeBase.ts';
import { adviseMessages, parseMessages, styleMessages } from './questions.ts';

/**
 * Too long a text is shortened, not refused. Trimming comes first, so a length check piped after
 * this sees no outer blanks: a phrase of blanks alone fails nonEmpty.
 */
const cut = (most: number) =>
  v.pipe(
    v.string(),
    v.transform((text) => text.trim().slice(0, most)),
  );
/**
 * One invalid item empties the whole list, unless the item schema has a fallback of its own.
 */
const first = <Item extends v.GenericSchema>(most: number, item: Item) =>
  v.fallback(
    v.pipe(
      v.array(item),
      v.transform((items) => items.slice(0, most)),
    ),
    [],
  );
/**
 * A bad entry becomes null in its place, so the sizes after it keep their positions.
 */
const sizes = first(6, v.fallback(v.nullable(v.pipe(v.number(), v.finite())), null));
const about = { region: v.string(), p: v.string(), study: cut(180), patient: v.fallback(cut(300), '') };

const parseQuery = v.object({ ...about, phrase: v.pipe(cut(600), v.nonEmpty()), state: v.unknown(), sizes });
const adviceQuery = v.object({ ...about, sel: v.unknown(), size: sizes, free: first(12, cut(400)) });
const styleQuery = v.object({
  ...about,
  text: v.pipe(cut(4000), v.minLength(20)),
  sample: v.pipe(cut(2000), v.minLength(60)),
});

/** Null for a malformed query, an unknown pathology, or no way to the model. */
async function begin<Query extends { region: string; p: string; study: string; patient: string }>(
  program: Program,
  schema: v.GenericSchema<unknown, Query>,
  given: unknown,
) {
  const client = cloudClientOf(program);
  const parsed = v.safeParse(schema, given);
  // The query is validated before the client is asked for its mode, and the knowledge base is
  // loaded only when both have passed.
  if (!parsed.success || !(await client.mode())) return null;
  const query = parsed.output;
  const { regions, slang } = await knowledgeBaseOf(program);
  const region = Object.values(regions).find((one) => one.region === query.region);
  const pathology = region?.pathologies.find(({ id }) => id === query.p);
  if (!region || !pathology) return null;

  /** `words` are those of the messages that the doctor said or wrote. */
  async function ask<T>(
    kind: 'parse' | 'advise' | 'style',
    messages: ChatMessage[],
    words: string[],
    check: (answer: string) => T | null,
  ): Promise<AssistantAnswer<T>> {
    // Both checks run before anything is sent, and they read `words` alone, not `messages`. A
    // caller must therefore list there each text of the doctor that it puts into the messages.
    if (words.some((text) => find(text, query.patient).length)) return { error: 'personal' };
    if ((await unknownWords(words.join('\n'))).length > 0) return { error: 'personal' };
    const answer = await client.askAssistant(kind, region!, pathology!, messages, query.study);
    // An error of the client is passed on as it is. An answer that `check` turns down with null
    // becomes 'changed' for a restyling and 'model' otherwise.
    return 'error' in answer ? answer : (check(answer.text) ?? { error: kind === 'style' ? 'changed' : 'model' });
  }
  return { query, region, pathology, slang, ask };
}

export async function parse(program: Program, given: unknown): Promise<AssistantAnswer<PhraseReading>> {
  const begun = await begin(program, parseQuery, given);
  if (!begun) return null;
  const { query, region, pathology, slang, ask } = begun;
  // `state` comes in unvalidated, so the spread replaces it with what knownOptions makes of it for
  // this pathology.
  const messages = parseMessages(region, pathology, { ...query, state: knownOptions(query.state, pathology) }, slang);
  return ask('parse', messages, [query.phrase], (answer) => checkReply(region, pathology, answer));
}

export async function advise(program: Program, given: unknown): Promise<AssistantAnswer<Advice>> {
  const begun = await begin(program, adviceQuery, given);
  if (!begun) return null;
  const { query, region, pathology, ask } = begun;
  const messages = adviseMessages(region, pathology, { ...query, sel: knownOptions(query.sel, pathology) });
  // Without messages there is nothing to ask, and the result is null. Only `free` holds the
  // doctor's own wording here, since `size` is numbers and `sel` has gone through knownOptions.
  return messages && ask('advise', messages, query.free, checkAdvice);
}

export async function restyle(program: Program, given: unknown): Promise<AssistantAnswer<{ text: string }>> {
  const begun = await begin(program, styleQuery, given);
  if (!begun) return null;
  const { text, sample } = begun.query;
  return begun.ask('style', styleMessages(text, sample), [text, sample], (answer) => checkStyle(text, answer));
}
