/** The pictures and the page by which a patient sees the medium in any browser. */
import type { MediaManifest, MediaResult, MediaStudy } from '../../base/records/exports.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { type GreyWindow, paintNative, windowOf } from '../../database/preview/paint.ts';
import { preview } from '../../database/preview/preview.ts';
import { parseDicom } from '../../dicom/parseDicom.ts';
import { ANON } from '../../dicom/patient/patientWords.ts';
import { withoutOverlays } from '../../dicom/pixels/overlays.ts';
import { filmText } from '../../dicom/recognising/shownFrame.ts';
import { hasOwnWindow } from '../../dicom/recognising/singlePictures.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { padded } from '../names.ts';
import { pictureBytes } from '../pictures/encode.ts';

export const PAGE_NAME = /* no-i18n */ 'Просмотр.html';
const MARKER = '/*MANIFEST*/null';
const QUALITY = 0.9;

type Shown<Image> = MediaStudy<Image>['series'][number];

/** No text of the manifest can end the page's script, or act as a pattern of the replacement. */
function pageWith(template: string, manifest: MediaManifest<string>): string {
  return template.replace(MARKER, () => JSON.stringify(manifest).replaceAll('<', '\\u003c'));
}

/** Every frame of a file that could be decoded. The caller counts a file without any as failed. */
async function framesOf(path: string): Promise<ImageRecord[]> {
  const found = await api.readFile(path).then(
    (bytes) => parseDicom(bytes, path, api.decodeFrame),
    () => undefined,
  );
  return [found ?? []].flat().filter(({ pixels, rgb }) => pixels || rgb);
}

/** That of the middle image, so that the brightness doesn't jump while the patient scrolls. */
async function commonWindow(files: { src: string }[]): Promise<GreyWindow | undefined> {
  const middle = await preview?.image(files[Math.floor(files.length / 2)]!.src);
  return middle?.pixels && !hasOwnWindow(middle) ? windowOf(middle) : undefined;
}

/** Gives the number of files that got no picture. */
export async function writeViewer(token: string, { manifest }: MediaResult, anonymous: boolean): Promise<number> {
  const total = manifest.studies.flatMap(({ series }) => series.flatMap(({ images }) => images)).length;
  const surface = document.createElement('canvas');
  const counts = { series: 0, done: 0, failed: 0 };

  async function write(name: string, bytes: Uint8Array): Promise<string> {
    if (!(await api.exp.write(token, name, bytes))) throw new Error('Не удалось записать файл');
    return name;
  }

  /** A series with its pictures. Its name tells when they are not all that there is of a film. */
  async function pictured({ images: files, ...series }: Shown<{ src: string }>): Promise<Shown<string>> {
    const folder = `VIEWER/S${padded(++counts.series)}`;
    const window = await commonWindow(files);
    const names: string[] = [];
    const shown: Pick<ImageRecord, 'frames'>[] = [];
    for (const { src } of files) {
      const frames = await framesOf(src);
      if (!frames.length) counts.failed++;
      for (const frame of frames) {
        shown.push({ frames: frame.frames });
        paintNative(surface, anonymous ? withoutOverlays(frame) : frame, window);
        names.push(
          await write(`${folder}/${padded(names.length + 1)}.jpg`, await pictureBytes(surface, 'jpeg', QUALITY)),
        );
      }
      Progress.set('burn', 'Картинки для просмотра', ++counts.done, total);
    }
    return { ...series, desc: [series.desc, filmText(shown)].filter(Boolean).join(' · '), images: names };
  }

  const studies: MediaStudy<string>[] = [];
  for (const study of manifest.studies) {
    const series: MediaStudy<string>['series'] = [];
    for (const one of study.series) series.push(await pictured(one));
    const identity = anonymous ? { patient: ANON, patientId: '', birth: '' } : {};
    studies.push({ ...study, ...identity, series: series.filter(({ images }) => images.length) });
  }
  await write(PAGE_NAME, new TextEncoder().encode(pageWith(await api.exp.mediaTemplate(), { studies })));
  return counts.failed;
}
