/** The DICOM part of a patient's medium: the files by study and series, and their DICOMDIR. */
import type { DataSet } from 'dicom-parser';
import type { DicomExportOptions, MediaResult, MediaStudy } from '../../../base/records/exports.ts';
import { dicomText, patientNameOf } from '../../../dicom/file/dicomText.ts';
import { integer, text } from '../../../dicom/file/fields.ts';
import { pictureSize } from '../../../dicom/file/picture.ts';
import {
  type DirectoryRecord,
  dicomdir,
  fileRecord,
  patientRecord,
  seriesRecord,
  studyRecord,
} from '../../../dicom/main/writing/dicomdir.ts';
import { byFile, converter, eachFile, fileReader, type Report, readHeader, type WriteFile } from '../exportFiles.ts';

/**
 * The folder is numbered by arrival, while number and instance come from the DICOM header and
 * decide the order in directory and manifest. The two orders can differ.
 */
interface Series {
  folder: string;
  record: DirectoryRecord;
  number: number;
  desc: string;
  files: { src: string; instance: number; isPicture: boolean; record: DirectoryRecord }[];
}

interface Study {
  folder: string;
  /** Studies with the same key stand under one patient. */
  patientKey: string;
  /**
   * Where several studies share a patientKey, only the first one's patient record enters the
   * directory.
   */
  patient: DirectoryRecord;
  record: DirectoryRecord;
  facts: Omit<MediaStudy<never>, 'series'>;
  series: Map<string, Series>;
}

/** Eight characters, as ISO 9660 and the DICOMDIR allow. */
const numbered = (letters: string, number: number) => letters + String(number).padStart(6, '0');

/** Directory and manifest are made from the written bytes, so they say nothing that de-identification took out. */
export async function writeMedia(
  write: WriteFile,
  list: string[],
  options: DicomExportOptions,
  report: Report,
): Promise<MediaResult> {
  const convert = converter(options);
  const read = fileReader();
  const ordered = byFile(options);
  const studies = new Map<string, Study>();
  const result = await eachFile(list, report, async (src) => {
    // The converted chunks are joined so that the header can be parsed again from exactly what
    // will be written.
    const bytes = Buffer.concat(convert(read(src), src));
    const set = await readHeader(bytes);
    const [studyUid, seriesUid] = [text(set, 'x0020000d'), text(set, 'x0020000e')];
    // Another person's study may bear the same UID, and that person the same name.
    const person = ordered.get(src)?.id ?? '';
    // Two people whose files both bear UID 1.2 get the keys "1.2 19600101" and "1.2 19900101" if
    // those are their ids in the options, and so two study folders. Without an entry for the file
    // the person is empty and the UID alone decides.
    const key = `${studyUid} ${person}`;
    const study = studies.get(key) ?? newStudy(set, studies.size + 1, person);
    const series = study.series.get(seriesUid) ?? newSeries(set, study.series.size + 1);
    // For instance DICOM/ST000001/SE000002/IM000001. The number is the count of files written so
    // far plus one, so files have to be handled one after another; two at once would get the same
    // path.
    const path = ['DICOM', study.folder, series.folder, numbered('IM', series.files.length + 1)];
    await write(path.join('/'), [bytes]);
    // Study and series are registered only after the write has succeeded. A file that fails leaves
    // no empty entry behind, and its number goes to the next one.
    studies.set(key, study);
    study.series.set(seriesUid, series);
    const isPicture = pictureSize(set) !== undefined;
    // A file without an instance number counts as 0 and sorts to the front. Files that hold no
    // picture are kept as well, for the directory.
    series.files.push({ src, instance: integer(set, 'x00200013') ?? 0, isPicture, record: fileRecord(set, path) });
  });
  // Comes last, as it needs the records of all written files. If nothing was written there is no
  // directory either.
  if (studies.size) await write('DICOMDIR', [dicomdir(directoryOf([...studies.values()]))]);
  return { ...result, manifest: { studies: [...studies.values()].map(manifestOf) } };
}

function newStudy(set: DataSet, place: number, person: string): Study {
  // Read from the converted header, so after de-identification these are the replacement values.
  const [patient, patientId] = [patientNameOf(set), dicomText(set, 'x00100020')];
  return {
    folder: numbered('ST', place),
    patientKey: [person, patientId, patient].join('\n'),
    patient: patientRecord(set),
    record: studyRecord(set),
    facts: {
      patient,
      patientId,
      birth: text(set, 'x00100030'),
      date: text(set, 'x00080020'),
      desc: dicomText(set, 'x00081030'),
    },
    series: new Map(),
  };
}

function newSeries(set: DataSet, place: number): Series {
  return {
    folder: numbered('SE', place),
    record: seriesRecord(set),
    number: integer(set, 'x00200011') ?? 0,
    desc: dicomText(set, 'x0008103e'),
    files: [],
  };
}

/**
 * The sort is stable and works on a copy: series with equal numbers, or with none, stay in the
 * order of their arrival.
 */
const seriesInOrder = ({ series }: Study) => [...series.values()].sort((a, b) => a.number - b.number);
const filesInOrder = ({ files }: Series) => files.toSorted((a, b) => a.instance - b.instance);

/**
 * Builds the tree of patient, study, series and image. Patients and studies keep the order in
 * which they first came; only series and images are sorted.
 */
function directoryOf(studies: Study[]): DirectoryRecord[] {
  const patients = new Map<string, DirectoryRecord>();
  for (const study of studies) {
    if (!patients.has(study.patientKey)) patients.set(study.patientKey, study.patient);
    const below = seriesInOrder(study).map((one) => ({
      ...one.record,
      below: filesInOrder(one).map(({ record }) => record),
    }));
    // This extends the first study's patient record in place, so a second run over the same
    // studies would list them twice.
    patients.get(study.patientKey)!.below.push({ ...study.record, below });
  }
  return [...patients.values()];
}

/**
 * Lists only what can be shown as a picture, and drops series that are left without one. The
 * directory still contains those files.
 */
function manifestOf(study: Study): MediaStudy<{ src: string }> {
  const series = seriesInOrder(study).map((one) => ({
    number: one.number,
    desc: one.desc,
    images: filesInOrder(one).flatMap(({ src, isPicture }) => (isPicture ? { src } : [])),
  }));
  return { ...study.facts, series: series.filter(({ images }) => images.length) };
}
