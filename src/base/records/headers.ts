/** What the program shows of a file's header. */

/** One element of a file: a sequence has `items`, any other a `value`. */
export interface TagEntry {
  /** Group and element, such as "0018,103E". */
  tag: string;
  /** The dictionary's keyword, such as "EchoTime"; empty when it has none. */
  name: string;
  /** The doctor's name for it; mostly empty. */
  ru: string;
  vr: string;
  /** Bytes. */
  len: number;
  value?: string;
  /** The value is the program's own text, not one from the file. */
  described?: true;
  items?: TagEntry[][];
}

/** One line of the scan protocol. */
export interface ProtocolRow {
  section: string;
  label: string;
  /** With its unit. */
  value: string;
  /** The value is a text as the file has it. */
  recorded?: true;
}

export interface Unreadable {
  error: string;
}
