/** Comparison with studies that have to be opened, or chosen, first. */
import { likelySamePatient } from '../../../dicom/recognising/samePatient.ts';
import { T } from '../../../i18n/language.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { allSeries, studyOf } from '../../display/openStudies.ts';
import { whileShown } from '../../display/shown.ts';
import { compareWith } from './comparison.ts';
import { compareTargets, priorStudies } from './otherStudies.ts';

/** Opens a study of the database beside the one being read. */
export async function compareWithStored(uid: string): Promise<void> {
  showStatus(T('Открываю прошлое исследование…'));
  try {
    await openAndCompare(uid);
  } catch (error) {
    console.error(error);
    showStatus(T('Не удалось обработать файлы'));
  }
}

async function openAndCompare(uid: string): Promise<void> {
  const { active } = app;
  const reading = active?.series?.uid;
  const study = studyOf(active?.series);
  const isRead = study && whileShown(study);
  const { files } = await api.db.open(uid);
  if (!files.length) {
    showStatus(T('Файлы этого исследования не найдены'));
    return;
  }
  await use('loadPaths')?.(files, { beside: !!study, quiet: true });
  // The doctor may have gone on to another patient meanwhile, or closed the study.
  const series = allSeries().find((one) => one.uid === reading);
  if (!series || !isRead?.()) return;
  // Another of its viewports may have been clicked.
  const present = app.viewports.find((viewport) => viewport === app.active) ?? app.viewports[0]!;
  const shown = [present, ...app.viewports].find((viewport) => viewport.series === series);
  if (!shown) present.setSeries(series);
  setActive(shown ?? present);
  compareWith(uid);
}

export async function compareWithPrior(): Promise<void> {
  const viewport = app.active;
  const study = studyOf(viewport?.series);
  if (!viewport || !study) return;
  const open = compareTargets(viewport).find((other) => likelySamePatient(study, other));
  if (open) {
    compareWith(open.uid);
    return;
  }
  const [prior] = await priorStudies(study);
  if (study !== studyOf(app.active?.series)) return;
  if (prior) await compareWithStored(prior.studyUid);
  else
    showStatus(
      T(
        'Других исследований этого пациента в базе нет — откройте прошлое исследование кнопкой «Открыть» или загрузите его из PACS',
      ),
    );
}

/** The doctor chooses the other study in the database window. */
export function compareFromBase(): void {
  const study = studyOf(app.active?.series);
  if (study) void api.showBrowser(`compare-pick:${study.uid}`);
}
