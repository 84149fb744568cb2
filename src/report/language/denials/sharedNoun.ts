// no-i18n-file: words of Russian reports
/** «Боковые и третий желудочки» names two structures by one noun. */

const ADJECTIVE =
  '(?<![а-я-])[а-я-]{3,}(?:ая|яя|ую|юю|ые|ие|ый|ий|[ое]й|ых|их|ым|им|ого|его|ому|ему|[ое]м|ыми|ими)(?![а-я])';
const NOUN =
  '(?:желудоч|мениск|пазух|синус|артери|аорт|проток|связ(?:к|ок)|дол(?:я|и|ей|ях)(?![а-я])|вен(?:а|ы|у|е|ой|ам|ах)?(?![а-я]))[а-я]*';
const SHARED = new RegExp(`(${ADJECTIVE})(?=(?:,| и|, а также) ${ADJECTIVE} ((?:${ADJECTIVE} )?${NOUN}))`, 'g');

/** In a lower-case text with е for ё. */
export function withSharedNoun(text: string): string {
  const whole = text.replace(SHARED, '$1 $2');
  // «Боковые, третий и четвёртый желудочки»
  return whole === text ? text : whole.replace(SHARED, '$1 $2');
}
