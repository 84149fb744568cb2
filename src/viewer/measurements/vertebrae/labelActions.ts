/** Placing, renaming, sharing and removing vertebra labels. */
import { worldAt } from '../../../base/geometry/imagePlane.ts';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import type { ImagePoint, PatientPoint } from '../../../base/records/points.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { openMenu } from '../../../kit/menu/dropdown.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import { drawAll } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../changed.ts';
import { addToStudy } from '../lists/studyLists.ts';
import { removeMeasureObjects } from '../remove.ts';
import { freeLevel, levelFrom, mayHaveSkipped, nextLevel, SPINE_SECTIONS, VERT } from './levels.ts';
import { vertAt, vertList, vertShown } from './shownLabels.ts';

/** The labels that were placed on one series. */
const setOf = (study: StudyRecord, { series = '' }: VertebraLabel) =>
  vertList(study).filter((label) => (label.series ?? '') === series);

/** Takes the label with this name away from where it was: the doctor has chosen the name. */
function place(series: SeriesRecord, name: string, pos: PatientPoint): void {
  // A series that belongs to no open study has no list to add to, so nothing happens.
  const study = studyOf(series);
  if (!study) return;
  const shown = vertShown({ series });
  // Counting goes on from the latest label, whatever the clock did meanwhile.
  const at = Math.max(Date.now(), ...shown.map((other) => other.at + 1));
  // The place is kept in patient coordinates alone; slice and pts hold only fillers.
  const label: VertebraLabel = { type: 'vert', name, pos, slice: -1, pts: [], at, series: series.uid };
  // A series' labels are shared or private as a set, so a new one joins the state of those already
  // there.
  if (shown.some((other) => other.all && other.series === series.uid)) label.all = true;
  addToStudy(study, label);
  // The list was taken before the new label was added, so only older labels of that name go and
  // the new one survives.
  removeMeasureObjects(shown.filter((other) => other.name === name));
  app.selected = label;
  measuresChanged();
  // Asks for the labels afresh, so that the new one counts as taken. The dash stands where the
  // spine ends, as above C1.
  const [above, below] = ([-1, 1] as const).map((way) => freeLevel(vertShown({ series }), name, way) ?? '—');
  showHint(
    T(
      `${name} отмечен · щёлкните следующий позвонок: выше — ${above}, ниже — ${below} · Delete — убрать, правая кнопка — переименовать`,
    ),
    () => app.selected === label,
  );
}

function askName(
  series: SeriesRecord,
  pos: PatientPoint,
  { clientX: x, clientY: y }: MouseEvent,
  question = 'Какой это позвонок?',
): void {
  // The id is the level's name itself, so the choice can go straight to place.
  const entries = SPINE_SECTIONS.flatMap(([header, names]) => [
    { header },
    ...names.map((name) => ({ id: name, name })),
  ]);
  // The press that asked for it would close the menu again.
  setTimeout(() => openMenu({ x, y }, [{ header: question }, ...entries], (name) => place(series, name, pos)));
  showStatus('Выберите в меню, какой это позвонок');
}

/** Selects the label under a press, or places the next one. */
export function vertClick(viewport: Viewport, point: ImagePoint, event: MouseEvent): void {
  const { series, image } = viewport;
  const pos = worldAt(image, point);
  if (!pos || !series || !studyOf(series)) {
    showStatus('Метки позвонков ставятся на снимках с координатами (обычные срезы МРТ)');
    return;
  }
  // Labels are hit on the canvas, in screen coordinates, while the new place comes from the image
  // point. This comes before any placing, so a press on a label never adds another.
  const hit = vertAt(viewport, event.offsetX, event.offsetY);
  if (hit) {
    app.selected = hit;
    drawAll();
    showHint(T(`Выбран ${hit.name} · Delete — убрать, правая кнопка — переименовать`), () => app.selected === hit);
    return;
  }
  // Without labels there is nothing to count from, and nextLevel needs at least one.
  const shown = vertShown(viewport);
  if (!shown.length) {
    askName(series, pos, event);
    return;
  }
  // With L5 at 0 mm and L4 at 35 mm, a click at 103 mm is 68 mm from L4, more than 1.7 × 35 =
  // 59.5, so the name is asked for instead of guessed.
  if (mayHaveSkipped(shown, pos)) {
    askName(series, pos, event);
    return;
  }
  // There is no name past C1 or Co. The name can also be taken: between neighbours L4 and L5, a
  // click just below L4 gives L5. Placing that at once would remove the existing L5, so the doctor
  // is asked.
  const name = nextLevel(shown, pos);
  if (!name) showStatus('Дальше позвонков нет');
  else if (shown.some((label) => label.name === name))
    askName(series, pos, event, `${name} уже отмечен. Какой это позвонок?`);
  else place(series, name, pos);
}

/** The label's whole set shifts by as many levels. */
export function vertRename(study: StudyRecord, label: VertebraLabel, name: string): void {
  // Kept for the message, because the loop below renames this label too.
  const before = label.name;
  const down = VERT.indexOf(name) - VERT.indexOf(before);
  // All new names are worked out before any is written. If one falls off the spine, such as C1
  // moved up by one, the whole set stays as it was. Renaming L4 to L3 makes the shift −1 for each
  // label.
  const shifted = setOf(study, label).map((one) => ({ one, name: levelFrom(one.name, down) }));
  const beyond = shifted.find((other) => !other.name);
  if (beyond) {
    showStatus(`Метки не сдвинуты: для ${beyond.one.name} не осталось бы позвонка. Сначала уберите эту метку`);
    return;
  }
  for (const { one, name: next } of shifted) one.name = next!;
  measuresChanged();
  showStatus(`Метки сдвинуты: ${before} → ${name}`);
}

export function toggleSharedLabels(study: StudyRecord, label: VertebraLabel): void {
  // The pressed label decides the direction, and the whole set follows it, even if its labels
  // differed before.
  const share = !label.all;
  for (const one of setOf(study, label)) {
    if (share) one.all = true;
    else delete one.all;
  }
  measuresChanged();
  showStatus(share ? 'Метки позвонков видны на всех сериях' : 'Метки позвонков только на своей серии');
}

function remove(labels: VertebraLabel[], done: string): void {
  removeMeasureObjects(labels);
  // The selection must not keep pointing at a label that is gone; a selection outside the removed
  // set stays.
  if (labels.some((label) => label === app.selected)) app.selected = null;
  measuresChanged();
  showStatus(done);
}

export const removeLabel = (label: VertebraLabel): void => remove([label], `Метка ${label.name} убрана`);

/**
 * Takes the labels placed on the same series as this one; labels from other series stay, even
 * where they are shown together.
 */
export const removeLabelSet = (study: StudyRecord, label: VertebraLabel): void =>
  remove(setOf(study, label), 'Метки позвонков убраны');
