/** Every image that a viewer shows comes through here: read, sorted into studies, shown. */

import { type ImageRecord, UNKNOWN_UID } from '../../../base/records/images.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import { groupImages } from '../../../dicom/grouping/groupImages.ts';
import { likelySamePatient } from '../../../dicom/recognising/samePatient.ts';
import { T } from '../../../i18n/language.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { noticeClose, showNotice } from '../../../kit/status/noticeCard.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { untilWritten } from '../../../kit/unsavedWork.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { imagesOf, shownStudy, studiesInView, studiesOf, studyOf } from '../../display/openStudies.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import { whenLayoutIsFree } from '../../mouse/heldLayout.ts';
import { loadStudies } from '../../notes/saving.ts';
import { clearStudy, dropStudy } from '../../studies/closeStudy.ts';
import { renderSeriesList } from '../../studies/column/column.ts';
import { offerCompare } from '../../studies/compare/offerCompare.ts';
import { priorStudies } from '../../studies/compare/otherStudies.ts';
import { regroup } from '../../studies/regroup.ts';
import { beginReading, isLastRead } from '../../studies/session/readingOrder.ts';
import { canFillGaps, hasSession, offerSession, restoreSession } from '../../studies/session/session.ts';
import { showStudy } from '../../studies/showStudy.ts';
import { noteGaps } from '../../studies/studyGaps.ts';
import { reportOpen } from '../reportOpen.ts';
import { wasCorrected } from './correctedImage.ts';
import { EarlyLook } from './earlyLook.ts';
import { type ReadFiles, readFiles } from './readFiles.ts';
import { renewImages } from './renewImages.ts';
import { tellGrown, tellLoaded, withoutPictures } from './summary.ts';

export interface LoadOptions {
  /** The study to show afterwards. */
  focusStudy?: string;
  /** The images are only opened: whatever is being read stays in view. */
  beside?: boolean;
  /** No offer to compare, no hints. */
  quiet?: boolean;
  /** The images join this open study. */
  appendStudy?: string;
  /** With `appendStudy`: only images that are open are taken, when these files hold them with other data. */
  renew?: boolean;
  /** With `appendStudy`: computed series that another window saved. */
  derived?: boolean;
  restoreSession?: boolean;
}

let chain: Promise<unknown> = Promise.resolve();

interface Wish {
  paths: readonly string[];
  isGivenUp?: boolean;
}
/** What the window is to show, and has not read yet. */
const wishes = new Set<Wish>();

/** The last wish counts: whatever else is still to be read for the window is given up. */
export function wishFor([first]: readonly string[]): void {
  for (const wish of wishes) if (first && !wish.paths.includes(first)) wish.isGivenUp = true;
}

export function stopOpening(): void {
  for (const wish of wishes) wish.isGivenUp = true;
  showStatus(T('Открытие остановлено'));
}

/**
 * Loads one after the other, so that a double click finds everything open the second time. In append mode gives the
 * number of images that were added or renewed.
 */
export function loadPaths(paths: string[], options: LoadOptions = {}): Promise<number | undefined> {
  const wish: Wish = { paths };
  if (options.appendStudy === undefined && !options.beside) wishes.add(wish);
  const load = chain.then(() => loadNow(paths, options, wish)).finally(() => wishes.delete(wish));
  chain = load.catch(() => {});
  return load;
}

async function loadNow(paths: string[], options: LoadOptions, wish: Wish): Promise<number | undefined> {
  if (wish.isGivenUp) return undefined;
  if (options.appendStudy !== undefined)
    return options.renew ? renew(paths, options.appendStudy) : append(paths, options.appendStudy, !!options.derived);
  if (!paths.length) {
    showStatus(T('В папке нет файлов'));
    return undefined;
  }
  showStatus('');
  const apart = options.quiet || options.beside || options.restoreSession === false;
  const early = apart ? undefined : new EarlyLook();
  try {
    const read = await readFiles(paths, {
      open: app.images,
      follow: (images) => early?.follow(images),
      isWanted: () => !wish.isGivenUp,
    });
    if (wish.isGivenUp) giveUp(early);
    else if (read.images.length) await showNew(read, options, early);
    else await nothingNew(paths, read, options);
  } finally {
    early?.end();
  }
  return undefined;
}

/** Half a study must not stay behind as if it were all. */
function giveUp(early: EarlyLook | undefined): void {
  Progress.drop('open');
  const begun = openStudy(early?.study);
  if (begun) dropStudy(begun);
}

const openStudy = (uid: string | undefined) => app.studies.find((study) => study.uid === uid);

async function append(paths: string[], uid: string, derived: boolean): Promise<number> {
  if (!paths.length || !openStudy(uid)) return 0;
  const { images } = await readFiles(paths, { open: app.images, onlyStudy: uid });
  // A line that is being drawn would end on another slice.
  await new Promise<void>(whenLayoutIsFree);
  // The study may have been closed, or grown, meanwhile.
  const study = openStudy(uid);
  if (!images.length || !study) return 0;
  if (derived) return appendDerived(study, images);
  addImages(images);
  regroup();
  tellGrown(images);
  renderSeriesList();
  // Brings the key images to their slices, and draws.
  await loadStudies([uid]);
  refreshUi();
  return images.length;
}

async function renew(paths: string[], uid: string): Promise<number> {
  if (!openStudy(uid)) return 0;
  const { images } = await readFiles(paths, { open: [], onlyStudy: uid });
  await new Promise<void>(whenLayoutIsFree);
  const study = openStudy(uid);
  const { changed, corrected } = study ? renewImages(study, images) : { changed: 0, corrected: 0 };
  if (changed) {
    renderSeriesList();
    await loadStudies([uid]);
    reportOpen();
    refreshUi();
    // Its series may have been made anew, and the study with them.
    const now = openStudy(uid);
    if (now && corrected) viewerEvents.emit('studyCorrected', now);
  }
  drawAll();
  return corrected;
}

/** A study that lies outside the database may have been corrected there since it was opened; nobody tells of that. */
async function renewInPlace(paths: string[], first: ImageRecord): Promise<void> {
  const { studyUid } = first;
  const [now] = (await readFiles(paths.slice(0, 1), { open: [], onlyStudy: studyUid })).images;
  if (!now || !wasCorrected(first, now)) return;
  await renew(paths, studyUid);
  await api.db.noteOpened({ studyUid, files: paths });
}

/** Nothing of the study's records changes, so viewports, programs and measurements keep theirs. */
function appendDerived(study: StudyRecord, images: ImageRecord[]): number {
  const known = new Set(app.images.filter(({ studyUid }) => studyUid === study.uid).map(({ seriesUid }) => seriesUid));
  const fresh = images.filter(({ seriesUid }) => !known.has(seriesUid));
  if (!fresh.length) return 0;
  study.series.push(...(groupImages(fresh)[0]?.series ?? []));
  addImages(fresh);
  study.imageCount = (study.imageCount ?? 0) + fresh.length;
  renderSeriesList();
  refreshUi();
  return fresh.length;
}

function addImages(images: readonly ImageRecord[]): void {
  app.images = [...app.images, ...images];
}

/** Which of the two is right only the doctor knows. */
const OTHER_DATA = 'Это исследование уже открыто с другими данными. Чтобы взять новые, скопируйте эти файлы в базу';

async function nothingNew(
  paths: string[],
  { unread, damaged, repeated, openElsewhere, ...rest }: ReadFiles,
  options: LoadOptions,
): Promise<void> {
  Progress.finish('open', repeated ? 'уже открыто' : 'нет снимков', !repeated);
  if (repeated) {
    if (options.beside) return;
    const first = app.images.find(({ filePath }) => filePath === paths[0]);
    const open = first ?? openElsewhere?.image;
    await returnTo(openStudy(options.focusStudy) ?? (open && studiesOf([open])[0]), options);
    if (openElsewhere?.isOther) showStatus(T(OTHER_DATA));
    // Whoever asked for a series of it sees that first.
    if (first) chain = chain.then(() => renewInPlace(paths, first)).catch(console.error);
    return;
  }
  const others = withoutPictures(rest).map(T).join(', ');
  const text =
    T('DICOM-изображения не найдены') +
    (others && ` (${others})`) +
    (damaged ? T(` (повреждено: ${damaged})`) : '') +
    (unread ? T(` (не удалось прочитать: ${unread})`) : '');
  showStatus(text);
  if (!app.images.length) clearStudy(text);
}

const isShown = (study: StudyRecord) => studiesInView().includes(study);

/** A study that stands in a viewport of another one's is not back as it was left. */
const isBack = (study: StudyRecord) => isShown(study) && (!!app.compare || isLastRead(study) || !hasSession(study.uid));

/** Coming back from the database leaves the viewports as they were. */
async function returnTo(study: StudyRecord | undefined, options: LoadOptions): Promise<void> {
  if (study && isBack(study)) {
    // Of several patients in view the doctor now asked for this one.
    if (shownStudy() !== study) setActive(app.viewports.find(({ series }) => studyOf(series) === study)!);
    beginReading(study);
    showStatus(T('Продолжаем работу — всё на своих местах'));
    return;
  }
  if (study) await showOpened(study, options.restoreSession !== false);
  showStatus(T('Это исследование уже открыто'));
}

async function showOpened(study: StudyRecord, mayRestore: boolean, early?: EarlyLook): Promise<void> {
  viewerEvents.emit('beforeTurningAway');
  // Not before: what was only begun would be kept in place of how the study was left.
  early?.end();
  if (mayRestore && (await restoreSession(study))) return;
  showStudy(study);
}

const filesOf = (images: readonly ImageRecord[]) => [...new Set(images.map(({ filePath }) => filePath!))];

/** Nobody reads more in one window, and it would stand still for a long time. */
const MOST_STUDIES = 100;
const NOTICE_MS = 20_000;
const LISTED_AT_ONCE = 20;
const LISTING = {
  closing: 'Окно закроется, когда все исследования будут в списке',
  incomplete: 'В список попали не все исследования. Закрыть окно?',
};

/** Of a disc with thousands of studies the window opens the first; the list of studies gets the others. */
function openFirst(images: ImageRecord[], wanted: (string | undefined)[]): ImageRecord[] {
  const studies = new Map<string, ImageRecord[]>();
  for (const image of images) {
    const own = studies.get(image.studyUid);
    if (own) own.push(image);
    else studies.set(image.studyUid, [image]);
  }
  if (studies.size <= MOST_STUDIES) return images;
  const inTurn = new Set([...wanted, ...studies.keys()].filter((uid) => uid && studies.has(uid)));
  const first = new Set([...inTurn].slice(0, MOST_STUDIES));
  const others = [...studies].filter(([uid]) => !first.has(uid));
  void untilWritten(
    () => listOthers(others),
    () => true,
    LISTING,
  );
  showNotice({
    kind: 'many',
    ms: NOTICE_MS,
    content: [
      noticeClose('many'),
      `Открыто исследований: ${first.size} из ${studies.size}. Остальные — в списке исследований, альбом «Открытые с диска».`,
    ],
  });
  return images.filter(({ studyUid }) => first.has(studyUid));
}

/** In groups: one by one they take minutes, and all at once the main process answers nobody else. */
async function listOthers(studies: [uid: string, images: ImageRecord[]][]): Promise<void> {
  const note = ([studyUid, images]: (typeof studies)[number]) =>
    api.db.noteOpened({ studyUid, files: filesOf(images) });
  for (let at = 0; at < studies.length; at += LISTED_AT_ONCE)
    await Promise.all(studies.slice(at, at + LISTED_AT_ONCE).map(note));
}

async function showNew(read: ReadFiles, options: LoadOptions, early?: EarlyLook): Promise<void> {
  const { unread } = read;
  const images = openFirst(read.images, [early?.study, options.focusStudy]);
  Progress.finish('open', `${images.length} изобр.`);
  const before = app.studies.flatMap(({ uid }) => (uid === early?.study ? [] : uid));
  addImages(early?.rest(images) ?? images);
  regroup();
  const added = studiesOf(images);
  // Closed while it was being opened.
  if (!added.length) return;
  tellLoaded(read);
  renderSeriesList();
  const study = openStudy(options.focusStudy) ?? added[0]!;
  // Asked for before the viewports are restored: a mark made meanwhile must not replace saved ones.
  void loadStudies(added.map(({ uid }) => uid));
  // The doctor reads it already: new images come beside, and the viewports stay as they are.
  const goesOn =
    (options.beside && studiesInView().length > 0) ||
    early?.reading ||
    (before.includes(study.uid) && isShown(study) && !canFillGaps());
  if (!goesOn) await showOpened(study, options.restoreSession !== false, early);
  else {
    if (early?.reading) offerSession(study);
    early?.end();
    drawAll();
  }
  reportOpen();
  for (const one of added) {
    // Without a UID the database couldn't tell it from others.
    if (one.uid === UNKNOWN_UID) continue;
    void api.db.noteOpened({ studyUid: one.uid, files: filesOf(imagesOf(one)) }).then((gaps) => {
      if (app.studies.some(({ uid }) => uid === one.uid)) noteGaps(one, gaps);
    });
  }
  refreshUi();
  if (!options.quiet && !unread) viewerEvents.emit('studyOpened', study);
  if (!options.quiet && !app.compare) void offerOther(study);
}

async function offerOther(study: StudyRecord): Promise<void> {
  const others = app.studies.filter((other) => other !== study && likelySamePatient(study, other));
  const [stored] = others.length ? [] : await priorStudies(study);
  if (!app.compare) offerCompare(study, others, stored);
}
