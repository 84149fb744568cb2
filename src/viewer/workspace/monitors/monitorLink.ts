/**
 * This window's side of a pair on two monitors. The windows share what is linked, measurements for the report and news
 * of the notes; each keeps its own series and grid. The main process makes pairs and passes their packets on.
 * `secondScreen.ts` keeps both at one patient.
 */
import type {
  MonitorMessage,
  MonitorPacket,
  MonitorRequest,
  MonitorState,
  MonitorView,
  ReportRequest,
} from '../../../base/records/monitors.ts';
import type { ReportMeasure } from '../../../base/records/report.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { receiveMonitorNotes } from '../../notes/saving.ts';
import { linkedKinds } from '../links/linkState.ts';
import { setSliceSync } from '../links/sliceSync.ts';
import { takeReportRequest } from './reportRequest.ts';
import { leadBy, linkedParts, sharesView, takeView } from './sharedView.ts';
import { type Change, createViewOutbox } from './viewOutbox.ts';

const REPORT_DROPPED = 'Описание не открылось в основном окне: выйдите там из MPR или программы анализа';

/** 0 outside a pair. */
let pair = 0;
let secondary = false;
/** Of the last packet that was taken. */
let sequence = 0;
/** The pair's links as they were last adopted. */
let adopted: string | null = null;
let autoLinksBeforePair = true;
/** What the other window sent is being taken over, and must not go back to it. */
let applying = false;
/** While the study is loading: the view parts that have come meanwhile. */
let early: MonitorView | null = null;

function send(...message: MonitorMessage): void {
  if (pair) api.viewer.monitorSend(pair, ...message);
}

const outbox = createViewOutbox((view) => send('view', view));

function publish(viewport: Viewport | null, change: Change = {}): void {
  if (pair && !applying && !early && sharesView(viewport))
    outbox.post(linkedParts(viewport, change.all), { solo: app.altDown, ...change });
}

const partsNow = (): MonitorView => (sharesView(app.active) ? linkedParts(app.active) : {});

function withoutEcho(change: () => void, before?: MonitorView): void {
  applying = true;
  try {
    change();
  } finally {
    applying = false;
  }
  outbox.remember(partsNow(), !!app.active?.pendingPreset, before);
}

function adoptLinks({ links }: MonitorState): void {
  adopted = links.join();
  app.autoWindowLinks = false;
  withoutEcho(() => {
    setSliceSync(links.includes('slices'));
    for (const kind of ['zoom', 'wl', 'mm'] as const) app.link[kind] = links.includes(kind);
    app.linkKey = '';
    refreshUi();
  });
}

function adoptState(state: MonitorState): void {
  const isNew = state.pair !== pair;
  if (isNew) {
    if (!pair) autoLinksBeforePair = app.autoWindowLinks;
    else if (!state.pair) app.autoWindowLinks = autoLinksBeforePair;
    [pair, sequence, adopted] = [state.pair, 0, null];
    outbox.remember({});
    // The second window may hear of its pair after it has begun to load.
    early = pair && early ? {} : null;
  }
  secondary = state.secondary;
  if (pair && (adopted !== state.links.join() || app.autoWindowLinks)) adoptLinks(state);
  // Not after a change of links: the window that made it sends its view then, and the two would swap theirs.
  if (isNew && secondary && !early && app.monitorView && sharesView(app.active)) send('ready');
}

function receive(packet: MonitorPacket): void {
  if (packet.id !== pair || packet.sequence <= sequence) return;
  sequence = packet.sequence;
  switch (packet.type) {
    case 'request':
      publish(app.active, { all: true });
      break;
    case 'view':
      if (early) Object.assign(early, packet.data);
      else withoutEcho(() => takeView(packet.data), partsNow());
      break;
    case 'notes':
      void receiveMonitorNotes(packet.data);
      break;
    case 'measure':
      use('Report')?.receiveMeasurement(packet.data);
      break;
    case 'report':
      if (!takeReportRequest(packet.data)) send('reportDropped');
      break;
    case 'reportDropped':
      showStatus(REPORT_DROPPED);
  }
}

export const monitorLink = {
  state: adoptState,
  receive,
  get applying(): boolean {
    return applying;
  },
  get paired(): boolean {
    return pair !== 0;
  },
  /** This is the second window of a pair. */
  get secondary(): boolean {
    return secondary;
  },
  /** `pan` is the way that the image was just moved on the screen. */
  publish: (viewport: Viewport, pan?: [dx: number, dy: number]): void => publish(viewport, { pan }),
  /** The doctor scrolled this viewport. The others here follow first. */
  stepped(viewport: Viewport, moved: boolean): void {
    if (!moved || applying) return;
    queueMicrotask(() => {
      leadBy(viewport);
      publish(app.active);
    });
  },
  /** Tells the other window which things the doctor linked. They stay so when the pair ends. */
  linking(): void {
    autoLinksBeforePair = false;
    send('links', linkedKinds());
  },
  /** A comparison, say, has changed the links of this window: the pair has them in common. */
  shareLinks(): void {
    queueMicrotask(() => {
      if (pair && !applying && linkedKinds().join() !== adopted) send('links', linkedKinds());
    });
  },
  /** Gives the second window other images, or none. From there it does nothing. */
  turn(request: MonitorRequest | undefined): void {
    if (!secondary) send('turn', request);
  },
  /** Until `ready`, nothing is sent and what comes is kept. */
  startLoading(): void {
    early = {};
  },
  ready(): void {
    const view = early ?? {};
    early = null;
    withoutEcho(() => takeView(view));
    send('ready');
  },
  /** Offers a measurement to the other window's report; does nothing outside a pair. */
  measure: (measure: ReportMeasure): void => send('measure', measure),
  /** True when the request went to the pair's first window. */
  routeReport: async (uid: string, action: ReportRequest['action']): Promise<boolean> =>
    secondary && !!uid && api.viewer.monitorReport(pair, uid, action),
};
