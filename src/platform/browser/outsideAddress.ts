/** Any other kind could start a program with text from outside. */
const OPENED_KINDS = ['https:', 'mailto:'];

/** An address that may leave the program, in the form that no tool misreads. */
export function outsideAddress(address: string): string {
  const { protocol, href } = new URL(address);
  if (!OPENED_KINDS.includes(protocol)) throw new Error(`Addresses that begin with "${protocol}" are not opened.`);
  return href;
}
