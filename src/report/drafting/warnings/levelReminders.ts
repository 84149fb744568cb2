// no-i18n-file: words of Russian reports
import type { DraftExtras, DraftReview, SectionTexts } from '../../../base/records/drafts.ts';
import type { SectionHeading } from '../../../base/records/report.ts';
import { forTpl } from '../../assistant/lookups.ts';
import { dPlain } from '../../language/forms.ts';
import { oneLevel } from '../../language/levels.ts';
import { saysNormal } from '../../placing/normal.ts';
import { writtenSections } from '../sections.ts';

/** A pair of vertebrae as written, as source for a pattern that ignores case. */
const D_LEVEL = '(?:th|[ctls])\\d\\d?\\s*[-–—]\\s*(?:th|[ctls])?\\d\\d?';

const IN_TITLE = new RegExp(D_LEVEL, 'i');
const AT_LEVEL = new RegExp(`на уровне\\s+(${D_LEVEL})`, 'gi');

/** The parts of a draft that describe one spinal level each. */
function levelParts(sections: SectionHeading[], secs: SectionTexts): { level: string; text: string }[] {
  return writtenSections(sections, secs)
    .filter(({ section }) => !section.k)
    .flatMap(({ section, text }) => {
      const level = IN_TITLE.exec(section.t)?.[0];
      if (level) return [{ level, text }];
      return [...text.matchAll(AT_LEVEL)]
        .map((mark, i, marks) => ({ level: mark[1]!, text: text.slice(mark.index, marks[i + 1]?.index) }))
        .filter((part) => oneLevel(part.level));
    })
    .map(({ level, text }) => ({ level: level.replace(/\s/g, ''), text }));
}

/** For at most two levels: the usual items that neither their description nor the dictation mentions. */
export function levelReminders(
  sections: SectionHeading[],
  secs: SectionTexts,
  said: string,
  { check, tpl }: DraftExtras,
): DraftReview['miss'] {
  if (!check || !forTpl(check, tpl)) return [];
  const dictation = dPlain(said);
  const reminders: DraftReview['miss'] = [];
  for (const { level, text } of levelParts(sections, secs)) {
    if (saysNormal(text) || reminders.some((known) => known.level === level)) continue;
    const mentioned = `${dPlain(text)} ${dictation}`;
    const items = check.items.filter(({ kw }) => !kw.some((stem) => mentioned.includes(stem))).map(({ name }) => name);
    if (items.length > 0) reminders.push({ level, items });
  }
  return reminders.slice(0, 2);
}
