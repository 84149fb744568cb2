/** UIDs as names of files and folders. */

const LONGEST = 64;

/** Digits parted by single dots. */
export function isUid(value: unknown): value is string {
  return typeof value === 'string' && value.length <= LONGEST && /^\d+(\.\d+)*$/.test(value);
}

/**
 * The folder or file that stands for a UID. A valid UID is its own name; whatever else a file may hold in its place
 * can neither lead out of the folder around it nor hide there.
 */
export function uidName(uid: string): string {
  const name = (uid || 'unknown').replace(/[^0-9A-Za-z._-]/g, '_').slice(0, LONGEST);
  return name.replace(/^\.+/, (dots) => '_'.repeat(dots.length));
}
