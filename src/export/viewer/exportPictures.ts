/** Slices as PNG or JPEG files, or as a video. One picture exists at a time, whatever the size of the study. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { windowOf } from '../../database/preview/paint.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { nativeStack } from '../../viewer/display/viewport/nativeStack.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { Choices } from '../dialog/choices.ts';
import { PARTLY_WRITTEN } from '../dialog/exportDicom.ts';
import type { Outcome, Say } from '../dialog/source.ts';
import { distinctNames, lastComponent, namePart, padded } from '../names.ts';
import { pictureBytes } from '../pictures/encode.ts';
import { type RenderOptions, renderSlice } from '../pictures/renderSlice.ts';
import { type ExportSnapshot, type RenderSource, snapshotPictureMarkup } from '../pictures/snapshot.ts';
import { refusedFilm, type SliceRange } from '../pictures/videoFrames.ts';
import { chooseTarget, wholeOrNothing } from '../wholeOrNothing.ts';
import { keyImagesOf, keyPictures } from './keyPictures.ts';
import { maskedSeriesName, patientMask } from './patientMask.ts';
import { askForScreens, hasScreens } from './screens.ts';

const PICTURES_PER_NOTICE = 5;

/**
 * An outcome counts as whole by its own `isWhole`, which pictureWriter derives from its counts.
 */
const finished = (token: string, write: () => Promise<Outcome>) =>
  wholeOrNothing('export', token, write, ({ isWhole }) => isWhole);

function renderOptions({ scale, measures, labels, what }: Choices): RenderOptions {
  // Only a range fixes the colour table of this moment. Otherwise it stays undefined, and
  // renderSlice reads the viewer's table anew for each picture.
  return { scale, measures, labels, clut: what === 'range' ? app.clut : undefined };
}

function rangeOf({ index, stack }: ExportSnapshot, { what, first, last }: Choices): SliceRange {
  if (what === 'image') return [index, index];
  // The choices count slices from 1 and include both ends: 5 to 9 becomes indices 4 to 8.
  return what === 'range' ? [first - 1, last - 1] : [0, stack.count - 1];
}

/** Writes the pictures of one export and counts them. */
function pictureWriter(token: string, { format }: Choices, planned: number, say: Say) {
  const isPng = format === 'png';
  // Each planned picture ends up written, withheld or, by subtraction, failed. The count of
  // failures is therefore right only if `planned` matches the slices that are tried.
  let written = 0;
  let withheld = 0;
  return {
    written: () => written,
    /** Counts an image that could have named the patient. */
    withhold: () => void withheld++,
    format: isPng ? 'PNG' : 'JPEG',
    async write(name: string, picture: HTMLCanvasElement): Promise<void> {
      const bytes = await pictureBytes(picture, isPng ? 'png' : 'jpeg');
      // A refused write does not stop the export; it is left uncounted and so appears among the
      // failures.
      if (!(await api.exp.write(token, `${name}.${isPng ? 'png' : 'jpg'}`, bytes))) return;
      // Tells of every fifth picture and of the last: with 12 planned, after 5, 10 and 12.
      if (++written % PICTURES_PER_NOTICE && written < planned) return;
      say(`Записано ${written} из ${planned}…`);
      Progress.set('export', 'Экспорт', written, planned);
    },
    outcome(text: string): Outcome {
      // With 20 planned, 17 written and 2 withheld, 1 has failed.
      const failed = planned - written - withheld;
      const left = [
        failed ? T(`не удалось: ${failed}`) : '',
        withheld ? T(`УЗИ, снимки экрана и документы не записаны: ${withheld}`) : '',
      ].filter(Boolean);
      // An export without a single picture is an error, even if all were withheld on purpose.
      if (!written) throw new Error([T('Ни один снимок не записан'), ...left].join(' · '));
      // Withheld pictures are mentioned but leave the export whole; a single failure makes it
      // partial and replaces the text.
      return { token, text: [failed ? T(PARTLY_WRITTEN) : text, ...left].join(' · '), isWhole: !failed };
    },
  };
}

/** Computed slices never do. */
const mayNamePatient = ({ stack }: RenderSource, slice: number): boolean =>
  !('readFrame' in stack) && !!stack.get(slice)?.mayShowName;

/** Slices of one series, and the folder that they go to. */
interface Run {
  /**
   * Put directly before the file name, so it is either empty or ends with a slash.
   */
  folder: string;
  range: SliceRange;
  source(): RenderSource | Promise<RenderSource>;
}

/** As scanned, turned like the viewport, with a window/level of its own. */
function runOfSeries(series: SeriesRecord, folder: string, { view }: ExportSnapshot): Run {
  const place = { series, orientation: 'native', slab: { mode: 'none', mm: 0 }, obl: null, index: 0 } as const;
  // Without an index, the measurements of all slices are taken. This happens as the runs are
  // built, before the folder is chosen, so later edits do not get in.
  const markup = snapshotPictureMarkup(place);
  return {
    folder,
    range: [0, series.images.length - 1],
    // Called only when the run's turn comes, so the middle image of a later series is not loaded
    // ahead of time.
    async source() {
      // The middle image sets the window for the whole series: of 41 images, index 20.
      const [low, high] = windowOf(await ensurePixels(series.images[Math.floor(series.images.length / 2)]!));
      // From 100 to 500 the width is 400 and the centre 300. An image of one single value would
      // give width 0, hence the 1.
      const levels = { ww: high - low || 1, wc: (high + low) / 2 };
      // The levels come last in the spread, so they replace the viewport's own while its turning
      // and mirroring stay.
      return { stack: nativeStack(series), view: { ...view, ...levels }, preset: 'file', markup };
    },
  };
}

function runsOf(shown: ExportSnapshot, choices: Choices): Run[] {
  // Anything but a whole study is drawn from the snapshot itself, with its measurements and window
  // as they were frozen.
  if (choices.what !== 'study') return [{ folder: '', range: rangeOf(shown, choices), source: () => shown }];
  const distinct = distinctNames();
  const all = studyOf(shown.series)?.series ?? [shown.series];
  return all.map((series) => runOfSeries(series, `${distinct(maskedSeriesName(series))}/`, shown));
}

/** Like the pictures, it is passed on without the patient's name. */
function folderFor({ series, index }: ExportSnapshot, { what }: Choices): string {
  const study = studyOf(series);
  const mask = patientMask(study);
  // The description may be empty once masked, hence the general word. The number counts from 1, as
  // the file names do.
  if (what === 'image') return `${mask(series.desc) || T('снимок')} ${index + 1}`;
  if (what !== 'study') return maskedSeriesName(series);
  return `${namePart(mask(study?.desc ?? '')) || T('Исследование')} ${fmtDate(study?.date)}`.trim();
}

/** `in3d` is what the 3D view shows in the place of the slice. */
export async function exportPictures(
  shown: ExportSnapshot,
  choices: Choices,
  say: Say,
  in3d?: HTMLCanvasElement,
): Promise<Outcome | null> {
  const { series } = shown;
  // The question about captured screens must cover every series that will be drawn, so this
  // follows the same choice as runsOf.
  const exported = (choices.what === 'study' && studyOf(shown.series)?.series) || [series];
  const options = { ...renderOptions(choices), screens: await askForScreens(exported) };
  const runs = runsOf(shown, choices);
  const target = await chooseTarget('folder', folderFor(shown, choices));
  // Null means that no folder was chosen; up to here nothing has been written.
  if (!target) return null;
  // Both ends are included: indices 4 to 8 are 5 pictures.
  const planned = runs.reduce((sum, { range: [first, last] }) => sum + last - first + 1, 0);
  const writer = pictureWriter(target.token, choices, planned, say);
  return finished(target.token, async () => {
    for (const run of runs) {
      const source = await run.source();
      for (let slice = run.range[0]; slice <= run.range[1]; slice++) {
        // A 3D picture stands in for the slice, and renderSlice is not called.
        const picture = in3d ?? (await renderSlice(source, slice, options));
        // The number in the name is the slice's place in its series, so a slice that is left out
        // leaves a gap.
        if (picture) await writer.write(run.folder + padded(slice + 1), picture);
        else if (mayNamePatient(source, slice)) writer.withhold();
      }
    }
    const done = T(`Готово: ${writer.written()} ${writer.format} в «${lastComponent(target.path)}»`);
    return writer.outcome(done);
  });
}

export async function exportKeyImages(viewport: Viewport, choices: Choices, say: Say): Promise<Outcome | null> {
  const keys = keyImagesOf(viewport);
  const study = studyOf(viewport.series);
  const mask = patientMask(study);
  // Only series that hold a key image are asked about.
  const keySeries = study?.series.filter(({ uid }) => keys.some(({ seriesUid }) => seriesUid === uid)) ?? [];
  const options = { ...renderOptions(choices), screens: await askForScreens(keySeries) };
  // Like the pictures, their folder is passed on without the patient's name.
  const target = await chooseTarget('folder', [T('Ключевые'), fmtDate(study?.date)].filter(Boolean).join(' '));
  if (!target) return null;
  const writer = pictureWriter(target.token, choices, keys.length, say);
  return finished(target.token, async () => {
    for await (const { key, picture } of keyPictures(keys, options)) {
      const { desc, index } = key;
      // Numbered by what has been written so far, so a skipped picture leaves no gap: after three
      // files the next is number 4, whatever its slice.
      const name = `${padded(writer.written() + 1, 2)} ${namePart(mask(desc)) || T('серия')} ${index + 1}`;
      if (picture) await writer.write(name, picture);
      else writer.withhold();
    }
    return writer.outcome(T(`Готово: ${writer.written()} ключевых в ${writer.format}`));
  });
}

export async function exportVideo(shown: ExportSnapshot, choices: Choices, say: Say): Promise<Outcome | null> {
  const refused = refusedFilm(shown.stack);
  // Thrown before any question is asked, so the doctor does not choose a file in vain.
  if (refused) throw new Error(refused);
  const screens = await askForScreens([shown.series]);
  // Ends like a cancelled dialog. Going on would fail anyway, since recordVideo throws at the
  // first withheld frame.
  if (!screens && hasScreens([shown.series])) return null;
  const options = { ...renderOptions(choices), screens };
  const { recordVideo, videoKind } = await import('../pictures/recordVideo.ts');
  // The kind of file depends on what the browser can encode, so it must be known before the target
  // is chosen. recordVideo finds it out again for itself.
  const target = await chooseTarget(await videoKind(), maskedSeriesName(shown.series));
  if (!target) return null;
  const report = (text: string, done: number, total: number) => {
    say(text);
    Progress.set('export', 'Запись видео', done, total);
  };
  return finished(target.token, async () => {
    // The video is complete in memory before the single write, so a frame that fails leaves
    // nothing half written.
    const { bytes } = await recordVideo(shown, options, choices.fps, report, rangeOf(shown, choices));
    if (!(await api.exp.write(target.token, '', bytes))) throw new Error('Не удалось записать видео');
    // Always whole: a missing frame or a refused write has already thrown.
    return { token: target.token, text: T(`Видео сохранено: ${lastComponent(target.path)}`), isWhole: true };
  });
}
