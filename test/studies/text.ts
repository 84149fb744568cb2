/** Texts in the character sets that DICOM files declare. */

/** Decoding and, for sets that are switched on inside a text, the escape sequence. */
const CHARACTER_SETS: Record<string, [decoding: string, escape?: string]> = {
  'ISO_IR 100': ['windows-1252'],
  'ISO_IR 101': ['iso-8859-2'],
  'ISO_IR 126': ['iso-8859-7'],
  'ISO_IR 144': ['iso-8859-5'],
  'ISO_IR 148': ['windows-1254'],
  GB18030: ['gb18030'],
  GBK: ['gbk'],
  'ISO 2022 IR 100': ['windows-1252', '\x1b-A'],
  'ISO 2022 IR 101': ['iso-8859-2', '\x1b-B'],
  'ISO 2022 IR 126': ['iso-8859-7', '\x1b-F'],
  'ISO 2022 IR 144': ['iso-8859-5', '\x1b-L'],
  'ISO 2022 IR 148': ['windows-1254', '\x1b-M'],
};

const tables = new Map<string, Map<string, number[]>>();

/** Bytes by character, found by decoding every sequence of one and, for Chinese, two bytes. */
function tableOf(decoding: string): Map<string, number[]> {
  let table = tables.get(decoding);
  if (!table) {
    table = new Map();
    const decoder = new TextDecoder(decoding);
    const chinese = decoding.startsWith('gb');
    for (let first = 0x80; first <= 0xff; first++) {
      for (let second = chinese ? 0x40 : 0; second <= (chinese ? 0xfe : 0); second++) {
        const bytes = chinese ? [first, second] : [first];
        const text = decoder.decode(Uint8Array.from(bytes));
        if ([...text].length === 1 && text !== '\ufffd' && !table.has(text)) table.set(text, bytes);
      }
    }
    tables.set(decoding, table);
  }
  return table;
}

/** A text that no declared set covers is written as UTF-8, as many scanners do. */
export function encodeText(text: string, declared: string | readonly string[]): Uint8Array {
  const terms = typeof declared === 'string' ? declared.split('\\') : declared;
  const [decoding, switchOn = ''] = CHARACTER_SETS[terms.at(-1)?.trim() ?? ''] ?? [];
  if (!decoding) return new TextEncoder().encode(text);
  const table = tableOf(decoding);
  const bytes: number[] = [];
  // A delimiter switches back to the first set.
  for (const part of text.split(/([\\^=])/)) {
    // biome-ignore lint/suspicious/noControlCharactersInRegex: the question is whether the text is plain ASCII
    const plain = /^[\x00-\x7f]*$/.test(part);
    if (!plain) bytes.push(...new TextEncoder().encode(switchOn));
    for (const character of part) {
      const code = character.codePointAt(0)!;
      const encoded = code < 0x80 ? [code] : table.get(character);
      if (!encoded) throw new Error(`"${character}" has no place in ${decoding}`);
      bytes.push(...encoded);
    }
  }
  return Uint8Array.from(bytes);
}
