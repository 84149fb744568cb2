import type { KbPathology, KbRegion, KnowledgeBase } from '../../base/records/knowledgeBase.ts';
import { low } from '../../base/wordEdges.ts';

/** Whether a keyword stands anywhere in a lower-case text, also inside a longer word. */
export const hasKw = (text: string, keywords: readonly string[] = []): boolean =>
  keywords.some((keyword) => text.includes(low(keyword)));

/** The region that serves a template. */
export function regionOf(kb: KnowledgeBase | null | undefined, group: string, tplName = ''): KbRegion | null {
  const serving = Object.values(kb?.regions ?? {}).filter(({ groups }) => groups.includes(group));
  const name = low(tplName);
  return (
    serving.find(({ match }) => match?.some((part) => name.includes(part))) ??
    serving.find(({ match }) => !match?.length) ??
    null
  );
}

/** Whether a standard wording or a checklist applies to a template. */
export const forTpl = ({ only }: { only?: string[] }, tplName = ''): boolean =>
  !only?.length || only.some((part) => low(tplName).includes(part));

/** The signs of a pathology as the model is told them: it answers with these ids and indexes. */
export const signsList = ({ signs }: KbPathology): string =>
  signs
    .map(({ id, label, options }) => `${id} — ${label}: ${options.map(({ c }, i) => `${i}=${c}`).join('; ')}`)
    .join('\n');

/** Explanations of the slang in one phrase. */
export function glossary(phrase: string, slang: Record<string, string> = {}): string[] {
  const words = ` ${low(phrase)} `.replace(/[\s,.;:!?()«»"]+/g, ' ');
  return Object.entries(slang)
    .filter(([key]) => words.includes(` ${key} `))
    .map(([key, meaning]) => `«${key}» = ${meaning}`);
}
