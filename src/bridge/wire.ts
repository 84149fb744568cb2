/**
 * The form in which values pass between a page and the main process. Plain data travels as JSON text; number
 * arrays follow the text as binary messages of their own, so that their bytes are never encoded or joined.
 *
 * JSON has no undefined, no infinities and no number arrays. Each of them is written as a mark, a record
 * with the one key "$"; a record of the caller's that has this key itself is wrapped in a mark.
 */
export type Message = string | Uint8Array;

/** What a page sends. */
export type ToMain =
  /** `apart`: the answer may come over the page's channel for long answers. */
  ['request', id: number, name: string, args: unknown[], apart: boolean] | ['notice', name: string, args: unknown[]];
/** What a page receives. */
export type ToPage =
  | ['answer', id: number, value: unknown]
  | ['failure', id: number, message: string]
  | ['event', name: string, values: unknown[]];

const ARRAY_KINDS = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
};
const NUMBERS = ['NaN', 'Infinity', '-Infinity', '-0'];

/** Whatever a text must hold, be it escaped, for its marks and dangerous keys. Most texts don't. */
const SPECIAL = /\$|__proto__|\\u/;

const typeOf = (value: unknown) => Object.prototype.toString.call(value).slice(8, -1);

/** The messages that carry a value. They share the memory of its number arrays. */
export function pack(value: unknown): Message[] {
  const blocks: Uint8Array[] = [];
  const text = JSON.stringify({ value: toJson(value, blocks), blocks: blocks.length });
  return [text, ...blocks];
}

function toJson(value: unknown, blocks: Uint8Array[]): unknown {
  if (typeof value === 'string' || typeof value === 'boolean' || value === null) return value;
  if (typeof value === 'number')
    return Number.isFinite(value) && !Object.is(value, -0) ? value : { $: Object.is(value, -0) ? '-0' : String(value) };
  if (value === undefined) return { $: 'undefined' };
  if (typeof value !== 'object') throw new TypeError(`A ${typeof value} cannot leave its process`);
  if (Array.isArray(value)) return Array.from(value, (item) => toJson(item, blocks));

  const type = typeOf(value);
  if (ArrayBuffer.isView(value) && Object.hasOwn(ARRAY_KINDS, type)) {
    blocks.push(new Uint8Array(value.buffer, value.byteOffset, value.byteLength));
    return { $: type, block: blocks.length - 1 };
  }
  const prototype = Object.getPrototypeOf(value);
  // A record of another window has another Object.prototype, so its place in the chain is what counts.
  if (type !== 'Object' || (prototype && Object.getPrototypeOf(prototype)))
    throw new TypeError(`A ${prototype?.constructor?.name ?? type} cannot leave its process`);

  const record: Record<string, unknown> = {};
  for (const [key, item] of Object.entries(value)) if (key !== '__proto__') record[key] = toJson(item, blocks);
  return Object.hasOwn(record, '$') ? { $: 'record', record } : record;
}

/** Puts arriving messages together again. What doesn't fit the form is dropped. */
export function unpacker(take: (value: unknown) => void): (message: Message) => void {
  let text: { value: unknown; blocks: number } | null = null;
  let blocks: Uint8Array[] = [];
  let isPlain = false;

  return (message) => {
    if (typeof message === 'string') {
      text = readText(message);
      isPlain = !SPECIAL.test(message);
      blocks = [];
    } else if (text) {
      blocks.push(message);
    }
    if (!text || blocks.length < text.blocks) return;
    const complete = { value: text.value };
    text = null;
    try {
      if (!isPlain) complete.value = fromJson(complete.value, blocks);
    } catch {
      return;
    }
    take(complete.value);
  };
}

function readText(message: string): { value: unknown; blocks: number } | null {
  try {
    const text = JSON.parse(message);
    return Number.isSafeInteger(text?.blocks) ? text : null;
  } catch {
    return null;
  }
}

/** Replaces the marks in place. */
function fromJson(value: unknown, blocks: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) if (typeof value[i] === 'object') value[i] = fromJson(value[i], blocks);
    return value;
  }
  const record = value as Record<string, unknown>;
  if (Object.hasOwn(record, '$')) return fromMark(record, blocks);
  return fromRecord(record, blocks);
}

function fromRecord(record: Record<string, unknown>, blocks: Uint8Array[]): unknown {
  // Copied into another record, this key would replace the other one's prototype.
  Reflect.deleteProperty(record, '__proto__');
  for (const key of Object.keys(record))
    if (typeof record[key] === 'object') record[key] = fromJson(record[key], blocks);
  return record;
}

function fromMark(mark: Record<string, unknown>, blocks: Uint8Array[]): unknown {
  const kind = mark.$ as string;
  if (kind === 'undefined') return undefined;
  if (kind === 'record') return fromRecord(mark.record as Record<string, unknown>, blocks);
  if (NUMBERS.includes(kind)) return Number(kind);
  const block = blocks[mark.block as number];
  if (!Object.hasOwn(ARRAY_KINDS, kind) || !block) throw new TypeError('unknown mark');
  const ArrayKind = ARRAY_KINDS[kind as keyof typeof ARRAY_KINDS];
  const size = ArrayKind.BYTES_PER_ELEMENT;
  // Wider numbers must start at a multiple of their size; a copy of the block starts at 0.
  const { buffer, byteOffset, byteLength } = block.byteOffset % size ? new Uint8Array(block) : block;
  return new ArrayKind(buffer as ArrayBuffer, byteOffset, byteLength / size);
}
