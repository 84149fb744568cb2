const ORIGIN = 'http://quillora.localhost';

/** Whether an address is the program's own page at this place or below it (a place that ends in "/"). */
export function isPageAt(address: string, place: string): boolean {
  if (!URL.canParse(address)) return false;
  const { origin, pathname } = new URL(address);
  const path = pathname.toLowerCase();
  return origin === ORIGIN && (place.endsWith('/') ? path.startsWith(place) : path === place);
}
