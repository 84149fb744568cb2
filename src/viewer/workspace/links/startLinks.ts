/*
 * Connects linked viewing to the rest of the page. startLinks publishes the link functions in the
 * registry, registers the commands, wires the buttons and subscribes the view and slice followers
 * to viewer events. The Option key's state goes into the shared app.altDown. Call startLinks once:
 * each call makes new listener functions, so a second would add them again.
 */
import { addCommands, type Command } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { provide } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { onRefreshUi } from '../../display/redraw.ts';
import { monitorLink } from '../monitors/monitorLink.ts';
import { linkAction } from './linkAction.ts';
import { pressLinkButton, wireLinkButton } from './linkMenu.ts';
import { hasWindowLink } from './linkState.ts';
import { viewDrawn, zoomPanLinked } from './propagateView.ts';
import { sameScaleNow } from './sameScale.ts';
import { clearWindowLinks, setLink } from './setLink.ts';
import { anchorNewSeries, followStep } from './sliceSync.ts';
import { spreadGroup } from './spreadGroup.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    spreadGroup: typeof spreadGroup;
    setLink: typeof setLink;
    clearWindowLinks: typeof clearWindowLinks;
    /** Whether zoom and pan go to the other viewports at this moment. */
    zoomPanLinked(moved: boolean): boolean;
  }
}

/** Option may be pressed or let go anywhere, also while a menu has the keyboard. */
function followOption(): void {
  const take = ({ altKey }: KeyboardEvent | WheelEvent) => {
    app.altDown = altKey;
  };
  // Capturing on the window runs before handlers deeper in the page, so one that stops the event
  // there can't hide the key.
  addEventListener('keydown', take, true);
  addEventListener('keyup', take, true);
  // A wheel event carries altKey too, which corrects the state if Option changed while another
  // window had the keyboard.
  addEventListener('wheel', take, { capture: true, passive: true });
  // Once focus is gone, the keyup goes elsewhere; without this reset altDown would stay true.
  addEventListener('blur', () => {
    app.altDown = false;
  });
}

const button: Command = {
  name: 'Окна вместе',
  label: 'Вместе',
  hint: 'Связать окна, чтобы листать их вместе, или отпустить. Стрелка — что ещё делать вместе',
  icon: 'sync',
  on: hasWindowLink,
  run: pressLinkButton,
};

export function startLinks(): void {
  provide('zoomPanLinked', zoomPanLinked);
  // Callers through the registry also share the links, after the change is made.
  provide('setLink', (kind, on) => {
    setLink(kind, on);
    monitorLink.shareLinks();
  });
  provide('clearWindowLinks', clearWindowLinks);
  provide('spreadGroup', spreadGroup);
  // Two ids run the same command object.
  addCommands({
    linkAll: button,
    together: button,
    linkZoom: { name: 'Вместе: масштаб и сдвиг', run: () => linkAction('zoom') },
    linkWl: { name: 'Вместе: яркость и контраст', run: () => linkAction('wl') },
    linkMm: { name: 'Одинаковый масштаб (в мм) — держать', run: () => linkAction('mm') },
    sameScale: { name: 'Выровнять масштаб сейчас (в мм)', run: sameScaleNow },
  });
  for (const id of ['btn-sync', 'btn-scroll-link']) wireLinkButton(byId(id));
  followOption();
  viewerEvents.on('pictureReady', viewDrawn);
  viewerEvents.on('sliceStepped', followStep);
  onRefreshUi(anchorNewSeries);
}
