/*
 * Joins two viewer windows into a pair on two displays and relays messages between their pages. A
 * `viewer.monitors` request leads to spread, which opens the second window and enters one shared
 * Pair under both windows, so that either finds the other. Later messages are checked against that
 * pair and mostly leave through send, which numbers them. The pair lasts until forget removes both
 * entries; nothing here listens for a closing window, so the returned forget has to be called
 * then.
 */
import type { LinkKind, MonitorPacket, MonitorRequest, MonitorState } from '../../../base/records/monitors.ts';
import type { Display, ProgramWindow } from '../../../platform/types.ts';
import type { MonitorPairs, Program } from '../program.ts';
import { isUid, readLinks, readMeasure, readView } from './monitorPackets.ts';
import { createScreens } from './screens.ts';

interface Pair {
  /**
   * Starts at 1, since 0 tells a page that it has no pair.
   */
  id: number;
  /** Counts the packets to either window. */
  sequence: number;
  primary: ProgramWindow;
  secondary: ProgramWindow;
  /** Where the second window was placed. */
  display: number;
  /**
   * Limits what a view packet may carry; either window can replace it.
   */
  links: LinkKind[];
}

/**
 * The fields come from a page, so their types stay unknown until readOrder has checked them.
 */
type MonitorOrder = Partial<Record<keyof MonitorRequest, unknown>>;

/** Two viewer windows on two monitors, and what they tell each other. */
export function createMonitorPairs(program: Program): MonitorPairs {
  const { platform, bridge, windows } = program;
  const { onOneScreen, mainRoom } = createScreens(platform);
  // Each pair is in here twice, once under each window.
  const pairs = new Map<ProgramWindow, Pair>();
  // Ids are not used again, so a late message that names an earlier pair is dropped.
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

  // The number goes up only when a packet is really sent. As both windows share the counter, one
  // of them may see 1, 4, 6: rising, but with gaps.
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
    // Both entries go before any state is sent, because stateOf reads the map and would still
    // report a pair.
    for (const window of [pair.primary, pair.secondary]) pairs.delete(window);
    for (const window of [pair.primary, pair.secondary]) sendState(window);
  }

  /** What the second window is to show; no paths when the first one shows nobody. */
  function readOrder({ files, study, series, hideName }: MonitorOrder) {
    const text = (value: unknown) => (typeof value === 'string' ? value : undefined);
    const options = { monitorView: true, focusStudy: text(study), seriesUid: text(series) };
    return {
      paths: Array.isArray(files) ? files.filter((path) => program.files.has(path)) : [],
      options: { ...options, hideName: hideName ? true : undefined },
    };
  }

  /** For the second window; undefined when there is only one display. */
  function displayBeside(primary: ProgramWindow): Display | undefined {
    // A first window on another display gives that display up, as standApart moves it to the main
    // one. If it is on the main display, the first other one in the list is taken.
    const current = platform.displayOf(primary.bounds);
    return current.primary ? platform.displays().find((display) => !display.primary) : current;
  }

  // The target must be worked out before this call: once the first window has moved to the main
  // display, displayBeside may name a different one. A first window that is there already keeps
  // its bounds.
  function standApart(primary: ProgramWindow, secondary: ProgramWindow, target: Display): void {
    const room = mainRoom();
    if (room && !platform.displayOf(primary.bounds).primary) primary.setBounds(room);
    secondary.setBounds(target.workArea);
  }

  /** The doctor looks for the second window: something else may cover it, or it was moved to the first one's screen. */
  function bringBack(pair: Pair): void {
    const { primary, secondary } = pair;
    const target = onOneScreen(primary.bounds, secondary.bounds) && displayBeside(primary);
    if (target) {
      // Kept up to date because the removal of a display closes the pairs placed on it. Windows
      // that are still on separate screens are not moved.
      pair.display = target.id;
      standApart(primary, secondary, target);
    }
    windows.handOver(null, secondary);
  }

  function spread(primary: ProgramWindow, request: MonitorOrder): void {
    const target = displayBeside(primary);
    const { paths, options } = readOrder(request);
    if (!target || paths.length === 0) return;
    const secondary = program.viewerOpening.open(paths, { ...options, newWindow: true });
    // Opening gives null while the program is locked; then no pair is entered.
    if (!secondary) return;

    lastId += 1;
    const links = readLinks(request.links);
    const pair: Pair = { id: lastId, sequence: 0, primary, secondary, display: target.id, links };
    // Both entries must be there before the states go out, or the windows would hear that they are
    // not paired.
    pairs.set(primary, pair);
    pairs.set(secondary, pair);
    standApart(primary, secondary, target);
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
    // A count of 1 ends the pair and 2 makes it or brings it back; anything else just asks for the
    // state.
    if (count === 1 && pair) {
      pair.primary.show();
      pair.primary.focus();
      pair.secondary.close();
    } else if (count === 2) {
      if (pair) bringBack(pair);
      else spread(window, (request ?? {}) as object);
    }
    // The second window may have asked for its own closing, and then there is no state to give.
    return window.destroyed ? null : stateOf(window);
  });

  bridge.hear('viewer.monitorSend', ({ window }, id, type, data?: unknown) => {
    const pair = pairs.get(window);
    // A window without a pair, or one that names another pair's id, is not heard.
    if (!pair || id !== pair.id) return;
    const peer = window === pair.primary ? pair.secondary : pair.primary;
    if (type === 'links') {
      pair.links = readLinks(data);
      // Both windows know the new links before the one that changed them gets the request.
      sendState(pair.primary);
      sendState(pair.secondary);
      send(window, 'request');
    } else if (type === 'ready') {
      if (window === pair.secondary) send(pair.primary, 'request');
    } else if (type === 'turn') {
      const { paths, options } = readOrder((data ?? {}) as object);
      // This goes out as an ordinary order to open, without a packet number. Unlike in spread, an
      // empty list is sent too and leaves the second window without images.
      if (window === pair.primary) bridge.send(peer, 'onOpenPaths', paths, options);
    } else if (type === 'reportDropped') {
      if (window === pair.primary) send(peer, type);
    } else if (type === 'view') {
      const view = readView(data, pair.links);
      if (view) send(peer, 'view', view);
    } else if (type === 'measure') {
      // The other window takes it only into the report of this study.
      const measure = readMeasure(data);
      if (measure) send(peer, 'measure', measure);
    }
  });

  bridge.handle('viewer.monitorReport', ({ window }, id, uid, action) => {
    const pair = pairs.get(window);
    // Only the second window may ask; the first one carries it out. The answer tells whether the
    // request was passed on.
    if (!pair || window !== pair.secondary || id !== pair.id) return false;
    if (!isUid(uid) || (action !== 'show' && action !== 'dictate') || !bothShow(pair, uid)) return false;
    send(pair.primary, 'report', { uid, action });
    return true;
  });

  platform.on('displayAdded', sendStates);
  platform.on('displayRemoved', (removed: Display) => {
    const alone = platform.displays().length === 1;
    // The set gives each pair once and is a copy, so forget can delete from the map during the
    // loop. With one display left every pair ends, wherever it was placed.
    for (const pair of new Set(pairs.values())) {
      if (!alone && pair.display !== removed.id) continue;
      forget(pair.secondary);
      // The desktop may have put it over the images being read.
      pair.secondary.close();
    }
    // Viewers without a pair need this as well, since `available` may have changed.
    sendStates();
  });

  return {
    primaryOf(viewer) {
      const pair = pairs.get(viewer);
      return pair?.secondary === viewer ? pair.primary : null;
    },
    isSecondary: (viewer) => pairs.get(viewer)?.secondary === viewer,
    together(window) {
      const pair = pairs.get(window);
      // The first window comes first; a window without a pair stands alone in the list.
      return pair ? [pair.primary, pair.secondary] : [window];
    },
    sendState,
    forget,
    notesSaved(saver, studyUid) {
      const pair = pairs.get(saver);
      if (!pair) return;
      // The saver gets the packet too if it shows the study.
      for (const window of [pair.primary, pair.secondary])
        if (windows.studiesOf(window).includes(studyUid)) send(window, 'notes', studyUid);
    },
    send,
  };
}
