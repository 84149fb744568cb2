// no-i18n-file: words of Russian reports
/** «Селезёнка и надпочечники не изменены» stands in one section, and answers for the other as well. */
import { low } from '../../base/wordEdges.ts';
import { saysNormal } from '../placing/normal.ts';
import { readerOf } from '../placing/reportReader.ts';
import type { KnownSection } from '../placing/reportSubjects.ts';
import { isPredicate } from '../placing/wordForms.ts';
import { wordsOf } from '../placing/words.ts';

const LINK = /, (?:и )?| (?:и|или|ни) /;
const QUALITY = /(?:^| )(?:без|нет|обычн|нормал|чист)/;
/** So surely a subject by itself belongs to a section. */
const SURE = 0.9;

/** What a remark says something of, up to the first word that says it; the last part has that as well. */
function subjectsIn(remark: string): string[] {
  const parts = remark.split(LINK);
  const last = parts.findIndex((part) => wordsOf(part).some(isPredicate) || QUALITY.test(low(part)));
  return last < 0 ? parts : parts.slice(0, last + 1);
}

const nounOf = (word: string) => low(word).replace(/(?:ов|ей|ях|ах|[аеиоуыья])$/, '');

/** «Связки целы» tells of the cruciate ligaments and of the collateral ones. */
function ofAllKinds(sections: readonly KnownSection[], subject: string): number[] {
  const [noun = ''] = /[а-яё]+[иы](?![а-яё])/i.exec(subject.replace(/^(?:об[ае]|все) /i, '')) ?? [];
  if (!noun || !low(subject).startsWith(low(noun))) return [];
  const kinds = sections.flatMap(({ t }, at) => {
    const [, kind] = /^[^ ]+ ([^ ]+)$/.exec(t) ?? [];
    return kind && nounOf(kind) === nounOf(noun) ? at : [];
  });
  return kinds.length > 1 ? kinds : [];
}

/** For each section the normal remark that answers for it and others, wherever that stands. */
export function toldTogether(sections: readonly KnownSection[], remarks: readonly string[]): string[] {
  const { suits, segments } = readerOf(sections);
  const told: string[] = [];
  for (const remark of remarks) {
    const subjects = saysNormal(remark) ? subjectsIn(remark) : [];
    for (const subject of subjects) {
      const [{ to, share }] = suits(subject) as [{ to: number; share: number }];
      const isTold = subjects.length > 1 && share > SURE && !segments[to];
      for (const at of [...(isTold ? [to] : []), ...ofAllKinds(sections, subject)]) told[at] ??= remark;
    }
  }
  return told;
}
