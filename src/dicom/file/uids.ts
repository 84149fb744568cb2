/** UIDs as names of files and folders. */

const LONGEST = 64;

/** Digits parted by single dots. */
export function isUid(value: unknown): value is string {
  return typeof value === 'string' && value.length <= LONGEST && /^\d+(\.\d+)*$/.test(value);
}

/**
 * The folder or file that stands for a UID. A valid UID is its own name; whatever else a file may hold in its place
 * can neither lead out of the folder around it nor hide there, nor share its name with another.
 */
export function uidName(uid: string): string {
  if (!uid) return 'unknown';
  const name = uid.replace(/[^0-9A-Za-z._-]/g, '_').replace(/^\.+|\.$/g, (dots) => '_'.repeat(dots.length));
  if (name === uid && name.length <= LONGEST) return name;
  const digest = digestOf(uid);
  return `${name.slice(0, LONGEST - digest.length - 1)}-${digest}`;
}

/** FNV-1a of 64 bits. */
function digestOf(text: string): string {
  let hash = 0xcbf29ce484222325n;
  for (const letter of text) hash = BigInt.asUintN(64, (hash ^ BigInt(letter.codePointAt(0)!)) * 0x100000001b3n);
  return hash.toString(16).padStart(16, '0');
}
