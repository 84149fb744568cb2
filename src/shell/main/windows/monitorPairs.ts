import type { LinkKind, MonitorPacket, MonitorRequest, MonitorState } from '../../../base/records/monitors.ts';
import type { Display, ProgramWindow } from '../../../platform/types.ts';
import type { MonitorPairs, Program } from '../program.ts';
import { isUid, readLinks, readMeasure, readView } from './monitorPackets.ts';

interface Pair {
  id: number;
  /** Counts the packets to either window. */
  sequence: number;
  primary: ProgramWindow;
  secondary: ProgramWindow;
  /** Where the second window was placed. */
  display: number;
  links: LinkKind[];
}

/** Two viewer windows on two monitors, and what they tell each other. */
export function createMonitorPairs(program: Program): MonitorPairs {
  const { platform, bridge, windows } = program;
  const pairs = new Map<ProgramWindow, Pair>();
  let lastId = 0;

  function stateOf(viewer: ProgramWindow): MonitorState {
    const pair = pairs.get(viewer);
    return {
      paired: pair !== undefined,
      pair: pair?.id ?? 0,
      links: pair?.links ?? [],
      secondary: pair?.secondary === viewer,
      available: platform.displays().length > 1,
    };
  }

  function sendState(viewer: ProgramWindow): void {
    if (!viewer.destroyed) bridge.send(viewer, 'viewer.onMonitors', stateOf(viewer));
  }

  function sendStates(): void {
    for (const viewer of windows.viewers) sendState(viewer);
  }

  function send(window: ProgramWindow, type: MonitorPacket['type'], data?: unknown): void {
    const pair = pairs.get(window);
    if (!pair || window.destroyed) return;
    pair.sequence += 1;
    bridge.send(window, 'viewer.onMonitorAction', {
      id: pair.id,
      sequence: pair.sequence,
      type,
      data,
    } as MonitorPacket);
  }

  function forget(viewer: ProgramWindow): void {
    const pair = pairs.get(viewer);
    if (!pair) return;
    for (const window of [pair.primary, pair.secondary]) pairs.delete(window);
    for (const window of [pair.primary, pair.secondary]) sendState(window);
  }

  const primaryDisplay = () => platform.displays().find((display) => display.primary);

  function spread(primary: ProgramWindow, request: Partial<Record<keyof MonitorRequest, unknown>>): void {
    const current = platform.displayOf(primary.bounds);
    const main = primaryDisplay();
    const target = current.primary ? platform.displays().find((display) => !display.primary) : current;
    if (!main || !target || !Array.isArray(request.files)) return;
    const paths = request.files.filter((path) => program.files.has(path));
    if (paths.length === 0) return;
    const secondary = program.viewerOpening.open(paths, {
      newWindow: true,
      monitorView: true,
      focusStudy: typeof request.study === 'string' ? request.study : undefined,
      seriesUid: typeof request.series === 'string' ? request.series : undefined,
    });
    if (!secondary) return;

    lastId += 1;
    const links = readLinks(request.links);
    const pair: Pair = { id: lastId, sequence: 0, primary, secondary, display: target.id, links };
    pairs.set(primary, pair);
    pairs.set(secondary, pair);
    if (!current.primary) primary.setBounds(main.workArea);
    secondary.setBounds(target.workArea);
    sendState(primary);
    sendState(secondary);
  }

  function bothShow(pair: Pair, studyUid: string): boolean {
    return [pair.primary, pair.secondary].every(
      (window) => !window.destroyed && windows.studiesOf(window).includes(studyUid),
    );
  }

  bridge.handle('viewer.monitors', ({ window }, count, request) => {
    const pair = pairs.get(window);
    if (count === 1 && pair) {
      pair.primary.show();
      pair.primary.focus();
      pair.secondary.close();
    } else if (count === 2 && !pair) {
      spread(window, (request ?? {}) as object);
    }
    return window.destroyed ? null : stateOf(window);
  });

  bridge.hear('viewer.monitorSend', ({ window }, id, type, data?: unknown) => {
    const pair = pairs.get(window);
    if (!pair || id !== pair.id) return;
    const peer = window === pair.primary ? pair.secondary : pair.primary;
    if (type === 'links') {
      pair.links = readLinks(data);
      sendState(pair.primary);
      sendState(pair.secondary);
      send(window, 'request');
    } else if (type === 'ready') {
      if (window === pair.secondary) send(pair.primary, 'request');
    } else if (type === 'reportDropped') {
      if (window === pair.primary) send(peer, type);
    } else if (type === 'view') {
      const view = readView(data, pair.links);
      if (view) send(peer, 'view', view);
    } else if (type === 'measure') {
      const measure = readMeasure(data);
      if (measure && bothShow(pair, measure.uid)) send(peer, 'measure', measure);
    }
  });

  bridge.handle('viewer.monitorReport', ({ window }, id, uid, action) => {
    const pair = pairs.get(window);
    if (!pair || window !== pair.secondary || id !== pair.id) return false;
    if (!isUid(uid) || (action !== 'show' && action !== 'dictate') || !bothShow(pair, uid)) return false;
    send(pair.primary, 'report', { uid, action });
    return true;
  });

  platform.on('displayAdded', sendStates);
  platform.on('displayRemoved', (removed: Display) => {
    const alone = platform.displays().length === 1;
    for (const pair of new Set(pairs.values())) {
      if (!alone && pair.display !== removed.id) continue;
      forget(pair.secondary);
      const main = primaryDisplay();
      if (main) pair.secondary.setBounds(main.workArea);
    }
    sendStates();
  });

  return {
    primaryOf(viewer) {
      const pair = pairs.get(viewer);
      return pair?.secondary === viewer ? pair.primary : null;
    },
    isSecondary: (viewer) => pairs.get(viewer)?.secondary === viewer,
    sendState,
    forget,
    notesSaved(saver, studyUid) {
      const pair = pairs.get(saver);
      if (!pair) return;
      for (const window of [pair.primary, pair.secondary])
        if (windows.studiesOf(window).includes(studyUid)) send(window, 'notes', studyUid);
    },
    send,
  };
}
