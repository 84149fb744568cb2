/*
 * Publishes the header's series and group functions in the shared registry, so that other code can
 * reach them by name without importing them. The interface merged into the registry's module takes
 * each type from the function itself, so the two can't drift apart.
 */
import { provide } from '../../../kit/registry.ts';
import { headerSeriesGroup } from './headerGroup.ts';
import { compareSeriesLabel, headerGroupLabel } from './memberLabels.ts';
import { openHeaderSeriesMenu, selectHeaderSeries } from './seriesPicker.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    headerSeriesGroup: typeof headerSeriesGroup;
    headerGroupLabel: typeof headerGroupLabel;
    compareSeriesLabel: typeof compareSeriesLabel;
    selectHeaderSeries: typeof selectHeaderSeries;
    openHeaderSeriesMenu: typeof openHeaderSeriesMenu;
  }
}

export function startSwitcher(): void {
  provide('headerSeriesGroup', headerSeriesGroup);
  provide('headerGroupLabel', headerGroupLabel);
  provide('compareSeriesLabel', compareSeriesLabel);
  provide('selectHeaderSeries', selectHeaderSeries);
  provide('openHeaderSeriesMenu', openHeaderSeriesMenu);
}
