import { dirname } from 'node:path';
import type { StudyIndexEntry, StudySeries } from '../../base/records/studies.ts';
import type { FileHeader } from '../../base/records/studyFiles.ts';
import type { Program } from '../../shell/main/program.ts';

/** The doctor moves up and down the list: the last studies are not read again. */
const MOST_KEPT = 40;
/** Enough for all threads, and soon over. */
const FILES_AT_ONCE = 200;

interface Known {
  /** The index makes it anew when images have come, also in the place of others. */
  summary: StudyIndexEntry['series'] | undefined;
  place: string;
  series: StudySeries[];
}

/** The series of a study with their files in order. Looking at a study is not opening it. */
export function createSeriesReader({ studies, studyFiles }: Program): (studyUid: string) => Promise<StudySeries[]> {
  const kept = new Map<string, Known>();
  let asked: { studyUid: string; series: Promise<StudySeries[]> } | undefined;

  /** Gives up when another study was asked for: the doctor went on in the list. */
  async function headersOf(studyUid: string, files: string[]): Promise<FileHeader[]> {
    const headers: FileHeader[] = [];
    for (let at = 0; at < files.length; at += FILES_AT_ONCE) {
      if (asked?.studyUid !== studyUid) return [];
      headers.push(...(await studyFiles.readHeaders(files.slice(at, at + FILES_AT_ONCE))));
    }
    return headers;
  }

  async function read(studyUid: string): Promise<StudySeries[]> {
    const files = await studies.filesOf(studyUid, true);
    const { series: summary, folder } = studies.get(studyUid) ?? {};
    const place = `${folder ?? dirname(files[0] ?? '')}|${files.length}`;
    const known = kept.get(studyUid);
    if (known?.summary === summary && known?.place === place) return known.series;
    const series = seriesOf(await headersOf(studyUid, files));
    // A disc that can't be read now may be read the next time.
    if (series.length) kept.set(studyUid, { summary, place, series });
    if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!);
    return series;
  }

  return (studyUid) => {
    if (asked?.studyUid !== studyUid) {
      const own = { studyUid, series: read(studyUid) };
      asked = own;
      const done = () => {
        if (asked === own) asked = undefined;
      };
      own.series.then(done, done);
    }
    return asked.series;
  };
}

function seriesOf(headers: FileHeader[]): StudySeries[] {
  const series = new Map<string, StudySeries>();
  const pictures = headers.filter(({ isPicture }) => isPicture).sort((a, b) => a.instanceNumber - b.instanceNumber);
  for (const { file, seriesUid, seriesNumber, seriesDesc } of pictures) {
    const known = series.get(seriesUid);
    if (known) known.files.push(file);
    else series.set(seriesUid, { uid: seriesUid, number: seriesNumber, desc: seriesDesc, files: [file] });
  }
  return [...series.values()].sort((a, b) => a.number - b.number);
}
