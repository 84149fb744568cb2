/** The second window of a pair asks for a study's report, which is written in the first. */
import type { ReportRequest } from '../../../base/records/monitors.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { studyOf } from '../../display/openStudies.ts';
import { refreshUi } from '../../display/redraw.ts';
import { seriesPicked } from '../../studies/compare/comparison.ts';

/** A new report begins with the study of the active viewport. False when none can be given the study. */
function activateStudy(uid: string): boolean {
  const { active } = app;
  const showing = [active, ...app.viewports].find((viewport) => studyOf(viewport?.series)?.uid === uid);
  if (showing) {
    setActive(showing);
    return true;
  }
  const all = app.studies.find((study) => study.uid === uid)?.series ?? [];
  const series = all.find(({ localizer }) => !localizer) ?? all[0];
  if (!series || !active || app.ortho || app.tool) return false;
  active.setSeries(series);
  seriesPicked(active);
  refreshUi();
  return true;
}

/** False when the report can't be opened here. */
export function takeReportRequest({ uid, action }: ReportRequest): boolean {
  const report = use('Report');
  if (!report || !(report.staysFor(uid) || activateStudy(uid))) return false;
  void (action === 'dictate' ? report.dictate(true) : report.focusPanel());
  return true;
}
