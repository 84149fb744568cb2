/** Letters of each part of the font that the browser loads by itself. */
const LETTERS = /* no-i18n */ 'AЖა';
const FAMILIES = 'Inter, "Noto Sans Georgian"';

/**
 * Text on images and graphs is drawn once, so it would keep the system's font where the interface font comes later.
 * Whoever draws such text draws again when this is settled; a font that doesn't load is nobody's concern.
 */
export const interfaceFont: Promise<unknown> = Promise.allSettled(
  [500, 700].map((weight) => document.fonts.load(`${weight} 12px ${FAMILIES}`, LETTERS)),
);
