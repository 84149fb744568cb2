/** Nothing of the model's answers reaches a page unchecked. Each check gives null for an answer that fails. */
import { isRecord } from '../../../base/isRecord.ts';
import type { Advice, PhraseReading } from '../../../base/records/assistant.ts';
import type { KbPathology, KbRegion } from '../../../base/records/knowledgeBase.ts';
import { objectInAnswer } from '../../drafting/messages.ts';

/**
 * Doubles as the list of accepted commands and their order: the answer's own order and repeats are
 * lost.
 */
const COMMANDS = ['conclusion', 'short', 'undo'] as const;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();
/**
 * Blank and non-text entries go before the cut, so they don't use up the limit.
 */
const textsOf = (value: unknown, most: number): string[] =>
  listOf(value)
    .flatMap((text) => (typeof text === 'string' && oneLine(text)) || [])
    .slice(0, most);

/** `Number` alone would read null, false and "" as 0, which is an option. */
const numberOf = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : Number.NaN;

/** Those that are options of the pathology's signs. */
export function knownOptions(set: unknown, { signs }: KbPathology): Record<string, number> {
  const entries = Object.entries(isRecord(set) ? set : {}).map(([id, value]) => [id, numberOf(value)] as const);
  // An index that is NaN, negative, fractional or too high finds no option, so its sign is dropped
  // and the others stay.
  return Object.fromEntries(entries.filter(([id, index]) => signs.find((sign) => sign.id === id)?.options[index]));
}

export function checkReply(region: KbRegion, open: KbPathology, answer: string): PhraseReading | null {
  const reply = objectInAnswer(answer);
  if (!reply) return null;
  const named = region.pathologies.find(({ id }) => id === reply.pathology);
  // Signs and sizes are read against the pathology that the answer names, or the open one if the
  // region has no such id.
  const target = named ?? open;
  const sizes = listOf(reply.size)
    .slice(0, target.measure?.slots.length ?? 0)
    .map(numberOf);
  // A null place became NaN and fails here, yet each entry keeps its slot index. With three slots,
  // [12, null, 8] leaves slots 0 and 2, so `size` is null and `sizeAt` is {0: 12, 2: 8}. An empty
  // list gives null for both.
  const sound = [...sizes.entries()].filter(([, value]) => value > 0 && value < 1000);
  const whole = sound.length === sizes.length;
  return {
    pathology: named?.id ?? null,
    set: knownOptions(reply.set, target),
    size: whole && sound.length ? sizes : null,
    sizeAt: !whole && sound.length ? Object.fromEntries(sound) : null,
    free: textsOf(reply.free, 10),
    commands: COMMANDS.filter((command) => listOf(reply.commands).includes(command)),
  };
}

export function checkAdvice(answer: string): Advice | null {
  const reply = objectInAnswer(answer);
  const cut = (value: unknown, most: number) => textsOf(value, most).map((text) => text.slice(0, 220));
  return reply ? { check: cut(reply.check, 4), consider: cut(reply.consider, 3) } : null;
}

/** What a rewording must keep: its numbers and how often it names each side. */
function factsOf(text: string): string {
  // Sorted, with the comma read as a point, so a rewording may reorder its numbers or turn 1,5
  // into 1.5.
  const numbers = (text.match(/\d+([.,]\d+)?/g) ?? []).map((number) => number.replace(',', '.')).sort();
  return [numbers, text.match(/прав/gi)?.length, text.match(/лев/gi)?.length].join('|');
}

export function checkStyle(sent: string, answer: string): { text: string } | null {
  const [text] = textsOf([objectInAnswer(answer)?.text], 1);
  if (!text || factsOf(text) !== factsOf(sent)) return null;
  // For 100 characters sent, 50 to 180 may come back. Shorter suggests lost findings, longer
  // suggests added ones.
  return text.length >= sent.length / 2 && text.length <= 1.8 * sent.length ? { text } : null;
}
