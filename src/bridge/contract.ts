/**
 * Everything a page can ask of the main process, on one page: name, arguments, answer, who may ask and
 * what a refused sender gets. The page's `api`, the types of the handlers and the guard are made from it.
 *
 * A member whose handler is not there yet, early in the start, gives its refused answer too.
 */

import type {
  Advice,
  AdviceQuery,
  AssistantAnswer,
  ParseQuery,
  PhraseReading,
  StyleQuery,
} from '../base/records/assistant.ts';
import type {
  CardiacRecord,
  DownloadProgress,
  Failure,
  HeartModelStatus,
  HeartSegmentation,
  LandmarkAnswer,
  LandmarkModelStatus,
  SaveOutcome,
  StoredCardiacRecord,
} from '../base/records/cardiac.ts';
import type { DerivedSavePart, DerivedSaveResult, DerivedSeriesRecord } from '../base/records/derived.ts';
import type { CloudState, DraftAnswer } from '../base/records/drafts.ts';
import type {
  BurnResult,
  DicomExportOptions,
  DicomExportResult,
  DiscImageResult,
  ExportProgress,
  ExportTarget,
  MediaResult,
  TargetKind,
} from '../base/records/exports.ts';
import type { ProtocolRow, TagEntry, Unreadable } from '../base/records/headers.ts';
import type { DecodableImage, DecodedFrame, FileImages, FrameInfo } from '../base/records/images.ts';
import type { KnowledgeBase } from '../base/records/knowledgeBase.ts';
import type { MonitorMessage, MonitorPacket, MonitorRequest, MonitorState } from '../base/records/monitors.ts';
import type {
  InboxEntry,
  Outcome,
  PacsFindResult,
  PacsNode,
  PacsProgress,
  PacsQuery,
  PacsRefreshResult,
  PacsRetrieveResult,
  PacsSendResult,
  ReceivedBatch,
  ReceiveProgress,
  ReceiverConfig,
  ReceiverStatus,
  ScannerRoute,
  Typed,
} from '../base/records/network.ts';
import type { NotesFile, NotesUpdate } from '../base/records/notes.ts';
import type { SeriesWork, ViewerOpenOptions } from '../base/records/opening.ts';
import type {
  AppInfo,
  ArchiveProgress,
  ContactKey,
  ControlStatus,
  FoundMedia,
  LanguageCode,
  LegalDocument,
  ProblemReportAnswer,
  ProblemReportRequest,
  ReleaseNotes,
  StartState,
  SupportInfo,
  UpdateState,
  UsageEvent,
  UsageInfo,
} from '../base/records/program.ts';
import type {
  DraftRequest,
  FormFields,
  ImportFailure,
  ImportItem,
  ImportMarks,
  PasteKeyState,
  PasteSettings,
  ReportFile,
  ReportParts,
  ReportTemplate,
  TemplateImport,
  TemplatePack,
  WordFrame,
} from '../base/records/report.ts';
import type {
  DictationEnd,
  RecognisedText,
  SpeechDownload,
  SpeechProgress,
  SpeechStart,
  SpeechState,
} from '../base/records/speech.ts';
import type {
  DemoProgress,
  DoubtOutcome,
  ImportProgress,
  ImportResult,
  OpenedStudy,
  PatientDoubt,
  Person,
  RemoveResult,
  StudyGaps,
  StudyListDelta,
  StudyListEntry,
  StudySeries,
} from '../base/records/studies.ts';
import type {
  VesselModelName,
  VesselModelProgress,
  VesselModelStatus,
  VesselSegmentation,
  VesselsHistoryEntry,
  VesselsResult,
} from '../base/records/vessels.ts';

/**
 * Whose main frame is answered. `own`: the database window and the viewers; `dictating`: the one page that
 * dictates now. Frames inside a page, pop-ups, the help window and strangers never count as any of these.
 */
export type Sender = 'own' | 'own or start' | 'start' | 'database' | 'viewer' | 'dictating';

/** A refused request that fails instead of answering. */
export class Refusal {
  constructor(readonly message: string) {}
}

/** A refused sender may still read: the handler is asked without arguments. */
export class ReadOnly<R> {
  /** `otherwise` is the answer while there is no handler. */
  constructor(readonly otherwise: R) {}
}

interface Guarded {
  from: Sender;
  /** Refused as well while the start window keeps the program closed. */
  whenOpen?: boolean;
}
export interface Request<A extends unknown[], R> extends Guarded {
  kind: 'request';
  refused: R | Refusal | ReadOnly<R>;
  /**
   * From this many bytes on, the answer comes over the channel that the page receives in a thread of its own. It would
   * disturb the page while that draws.
   */
  longFrom?: number;
  /** Puts the page's arguments into their fixed form before they are sent. */
  shape?: (args: unknown[]) => unknown[];
  readonly types?: (...args: A) => R;
}
export interface Notice<A extends unknown[]> extends Guarded {
  kind: 'notice';
  readonly types?: (...args: A) => void;
}
export interface Event<V extends unknown[]> {
  kind: 'event';
  shape?: (values: unknown[]) => unknown[];
  readonly types?: (...values: V) => void;
}
/** The member gives a function that takes the registration back. */
export interface RemovableEvent<V extends unknown[]> extends Event<V> {
  removable: true;
}
/** Answered inside the page. */
export interface Local<T> {
  kind: 'local';
  readonly types?: () => T;
}

const request = <A extends unknown[], R>(
  from: Sender,
  refused: R | Refusal | ReadOnly<R>,
  shape?: (args: unknown[]) => unknown[],
): Request<A, R> => ({ kind: 'request', from, refused, shape });
const notice = <A extends unknown[]>(from: Sender): Notice<A> => ({ kind: 'notice', from });
const event = <V extends unknown[]>(shape?: (values: unknown[]) => unknown[]): Event<V> => ({ kind: 'event', shape });
const removableEvent = <V extends unknown[]>(): RemovableEvent<V> => ({ kind: 'event', removable: true });
const local = <T>(): Local<T> => ({ kind: 'local' });
const whenOpen = <M extends Guarded>(member: M): M => ({ ...member, whenOpen: true });
const long = <A extends unknown[], R>(member: Request<A, R>, longFrom = 0): Request<A, R> => ({ ...member, longFrom });

const exactlyTrue = (args: unknown[]) => [args[0] === true];
const truthy = (args: unknown[]) => [Boolean(args[0])];

type Nothing = null;
/** The new text of each changed key; null for one that was removed. */
export type StoredChanges = Record<string, string | null>;

export const contract = {
  // The window's frame and the application menu.
  'windowFrame.platform': local<string>(),
  'windowFrame.menu': request<[], string[]>('own', []),
  'windowFrame.openMenu': whenOpen(notice<[index: number, x: number, y: number]>('own')),

  // The program.
  help: request<[section?: string], Nothing>('own', null),
  lang: request<[code: LanguageCode], Nothing>('own or start', null),
  'settings.zoom': request<[size?: number], number>('own', new ReadOnly(1)),
  'settings.info': request<[], AppInfo | Nothing>('own', null),
  'settings.checkUpdates': request<[], Nothing>('own', null),
  'settings.onOpen': event<[]>(),
  /** The page changed its window storage; with `whole` these are all entries that it has. */
  'storage.changed': notice<[revision: number, changes: StoredChanges, whole: boolean]>('own or start'),
  openContact: request<[which: ContactKey], Nothing>('own', null),

  'usage.info': request<[], UsageInfo | Nothing>('own or start', null),
  'usage.claim': request<[], boolean | Nothing>('own or start', null),
  'usage.set': request<[on: boolean], boolean | Nothing>('own or start', null, exactlyTrue),
  'usage.events': notice<[list: UsageEvent[]]>('own or start'),
  'usage.onShare': event<[on: boolean]>(exactlyTrue),

  'support.auto': request<[on: boolean], boolean | Nothing>('own or start', null),
  'support.info': request<[], SupportInfo | Nothing>('own or start', null),
  'support.send': request<[report: ProblemReportRequest], ProblemReportAnswer | Nothing>('own or start', null),
  'support.onOpen': event<[]>(),

  'update.status': request<[], UpdateState | Nothing>('own or start', null),
  'update.start': request<[], Nothing>('own or start', null),
  'update.install': request<[], Nothing>('own or start', null),
  'update.onStatus': event<[state: UpdateState]>(),

  'gate.status': request<[], StartState | Nothing>('start', null),
  'gate.retry': request<[], Nothing>('start', null),
  'gate.open': request<[address: string], Nothing>('start', null),
  'gate.onStatus': event<[state: StartState]>(),

  'legal.open': request<[document: LegalDocument], Nothing>('own', null),

  'control.status': request<[], ControlStatus | Nothing>('own or start', null),
  'control.update': request<[], Nothing>('own or start', null),
  'control.onStatus': event<[status: ControlStatus]>(),

  // Opening files and the viewer windows.
  openFolder: request<[], string[]>('own', []),
  openFiles: request<[], string[]>('own', []),
  /** The system refused its file dialog; `tool` is what would have shown it. */
  onDialogFailed: event<[tool: string]>(),
  expandPaths: request<[paths: string[]], string[]>('own', []),
  onOpenPaths: event<[paths: string[], options: ViewerOpenOptions]>(),
  'viewer.monitors': whenOpen(
    request<[count?: 1 | 2, request?: MonitorRequest], MonitorState | Nothing>('viewer', null),
  ),
  'viewer.onMonitors': event<[state: MonitorState]>(),
  'viewer.monitorSend': whenOpen(notice<[id: number, ...message: MonitorMessage]>('viewer')),
  'viewer.onMonitorAction': event<[packet: MonitorPacket]>(),
  'viewer.monitorReport': whenOpen(
    request<[id: number, uid: string, action: 'show' | 'dictate'], boolean>('viewer', false),
  ),
  'viewer.open': request<[paths: string[], options?: ViewerOpenOptions], boolean>('own', false),
  'viewer.report': request<[uids: string[]], Nothing>('own', null),
  /** What the viewer works on from now on; null for nothing. */
  'viewer.work': notice<[work: SeriesWork | null]>('viewer'),
  /** Brings another viewer forward that works on the same; false when there is none. */
  'viewer.elsewhere': request<[work: SeriesWork], boolean>('viewer', false),
  'viewer.closeStudy': request<[uid: string], Nothing>('own', null),
  'viewer.clean': request<[on: boolean], Nothing>('viewer', null),
  'viewer.saveDerived': request<
    [studyUid: string, list: DerivedSeriesRecord[], part?: DerivedSavePart],
    DerivedSaveResult
  >('own', { ok: false }),
  'viewer.onCloseStudy': event<[uid: string]>(),
  'viewer.onOpenStudies': event<[uids: string[]]>(),
  showBrowser: request<[command?: string], Nothing>('own', null),
  onBrowserCommand: event<[command: string]>(),
  /** Null while another download runs. */
  'demo.get': request<[], { studies: string[] } | { error: string } | Nothing>('own', null),
  /** The studies are drawn on this computer, not downloaded. */
  'demo.drawn': request<[], boolean>('own', false),
  'demo.onProgress': event<[progress: DemoProgress]>(),
  'media.onFound': event<[media: FoundMedia]>(),
  'media.onGone': event<[media: { id: number }]>(),
  'media.files': request<[id: number], string[]>('own', []),
  'media.notify': request<[id: number], boolean>('own', false),

  // Files and output.
  decodeFrame: request<[syntax: string, bytes: Uint8Array, info: FrameInfo], DecodedFrame>(
    'own',
    new Refusal('bad frame'),
  ),
  /** Mostly one file after another, which the thread would only delay. */
  readFile: long(request<[path: string], Uint8Array>('own', new Refusal('not an opened file')), 2 ** 21),
  imageHeaders: request<[paths: string[]], FileImages[]>('own', new Refusal('not an opened file')),
  /**
   * What decoding finds out about the one image of a file; null when the file can't be read. One that is `awaited` on the
   * screen comes before all others.
   */
  imagePixels: long(
    request<[path: string, image: DecodableImage, awaited: boolean], Partial<DecodableImage> | Nothing>('own', null),
  ),
  dicomTags: request<[path: string], TagEntry[] | Unreadable | Nothing>('own', null),
  dicomProtocol: request<
    [path: string, series: { slices: number; bValues: number[] }],
    ProtocolRow[] | Unreadable | Nothing
  >('own', null),
  /** The path of a dropped or chosen file; "" when it has none. */
  pathFor: local<(file: unknown) => Promise<string>>(),
  whatsNew: request<[], ReleaseNotes | Nothing>('own', null),
  print: request<[html: string], boolean>('own', false),
  /** "choose" asks the doctor for a file and gives a token, or null; the other actions take it and tell success. */
  surfaceStl: request<
    [action: 'choose' | 'write' | 'finish' | 'abort', token?: string, block?: Uint8Array],
    string | boolean | null
  >('own', null),
  saveImage: request<[dataUrl: string, name?: string], string>('own', ''),
  saveText: request<[text: string, name?: string], string>('own', ''),
  copyImage: request<[dataUrl: string], boolean>('own', false),

  // DICOM receiver; `copy` is every page's text clipboard.
  'net.status': request<[], ReceiverStatus | Nothing>('own', null),
  'net.setConfig': request<
    [settings: Typed<Pick<ReceiverConfig, 'enabled' | 'aeTitle' | 'port'>>],
    ReceiverStatus | Nothing
  >('own', null),
  'net.setScanner': whenOpen(request<[route: Typed<ScannerRoute>], ReceiverStatus | Nothing>('own', null)),
  'net.chooseFolder': request<[], ReceiverStatus | Nothing>('own', null),
  'net.echo': request<[], Outcome | Nothing>('own', null),
  'net.inbox': request<[], InboxEntry[]>('own', []),
  'net.openStudy': request<[folder: string], string[]>('own', []),
  'net.reveal': request<[], Nothing>('own', null),
  'net.copy': request<[text: string], Nothing>('own', null),
  /** The receiver started or stopped, or its error changed. */
  'net.onChanged': event<[]>(),
  'net.onReceived': event<[batch: ReceivedBatch]>(),
  'net.onProgress': event<[progress: ReceiveProgress]>(),

  'pacs.nodes': request<[], PacsNode[]>('own', []),
  'pacs.saveNode': request<
    [node: Typed<PacsNode>],
    { node: PacsNode; nodes: PacsNode[] } | { error: string } | Nothing
  >('own', null),
  'pacs.deleteNode': request<[id: string], PacsNode[]>('own', []),
  'pacs.echo': request<[id: string], Outcome>('own', { ok: false, error: 'Узел не найден' }),
  'pacs.find': request<[id: string, query: PacsQuery], PacsFindResult>('own', { studies: [], error: 'Узел не найден' }),
  'pacs.retrieve': request<[id: string, uid: string, images?: number], PacsRetrieveResult>('own', {
    ok: false,
    error: 'Неверный запрос',
  }),
  /** Ends the retrieval or the refresh of a study; what has arrived stays. */
  'pacs.stop': request<[uid: string], Nothing>('own', null),
  'pacs.sources': whenOpen(request<[], Record<string, string>>('own', {})),
  'pacs.refresh': whenOpen(
    request<[uid: string], PacsRefreshResult>('own', { ok: false, error: 'Источник PACS для исследования не найден' }),
  ),
  'pacs.onFiles': event<[uid: string, files: string[]]>(),
  'pacs.send': request<[id: string, files: string[]], PacsSendResult>('own', { ok: false, error: 'Нечего отправлять' }),
  /** Ends what this window sends to the node, after the image on its way. */
  'pacs.stopSending': request<[id: string], Nothing>('own', null),
  'pacs.onProgress': event<[progress: PacsProgress]>(),
  /** For the windows that followed a retrieve which another one asked for. */
  'pacs.onRetrieved': event<[uid: string, result: PacsRetrieveResult]>(),

  // Study database.
  'db.list': request<[], StudyListEntry[]>('own', []),
  /** The few studies that were read or added last. */
  'db.recent': request<[], StudyListEntry[]>('own', []),
  /** The studies that are likely to be this person's. */
  'db.ofPatient': request<[person: Person], StudyListEntry[]>('own', []),
  /** The list for who shows it all the time: only what is new since an earlier answer, 0 being none. */
  'db.news': request<[since: number], StudyListDelta>('own', { answer: 0, changed: [], uids: [], more: false }),
  /** Copies a study in the list (by its UID), a stick or disc, or what the doctor chooses then; null when cancelled. */
  'db.importPaths': request<[what?: string | { media: number }], ImportResult | Nothing>('own', null),
  'db.importDrop': request<[paths: string[]], ImportResult | Nothing>('database', null),
  /** Ends the copying that runs. Studies that it had not finished go again. */
  'db.stopImport': request<[], Nothing>('own', null),
  'db.open': request<[uid: string], OpenedStudy>('own', { files: [], missing: 0, cutOff: false, refused: 0 }),
  'db.series': request<[uid: string], StudySeries[]>('own', []),
  'db.remove': request<[uid: string], RemoveResult>('own', { ok: false }),
  'db.reveal': request<[uid: string], Nothing>('own', null),
  /** The answer tells what the study lacks, when these are all of its files that can be opened. */
  'db.noteOpened': request<[info: { studyUid: string; files: string[] }], StudyGaps | Nothing>('own', null),
  'db.doubts': request<[], PatientDoubt[]>('database', []),
  'db.settleDoubt': request<[uid: string, isCorrected: boolean], DoubtOutcome | Nothing>('database', null),
  'db.onChanged': event<[]>(),
  'db.onProgress': event<[progress: ImportProgress]>(),
  /** An open study lacks more than before. */
  'db.onGaps': event<[uid: string, gaps: StudyGaps]>(),
  /** These files hold images of a study that may be shown with other data. */
  'db.onRenewed': event<[uid: string, files: string[]]>(),
  /** The program looks through its folders for studies that the list lacks. */
  'db.onIndexing': event<[progress: ImportProgress]>(),

  copyClip: request<[bytes: Uint8Array, name?: string], string>('own', ''),
  'exp.choose': request<[kind: TargetKind, name: string], ExportTarget | Nothing>('own', null),
  /** `path` leads below the target's folder; it is empty when the target is the file. A text is a picture's data address. */
  'exp.write': request<[token: string, path: string, data: Uint8Array | string], boolean>('own', false),
  'exp.dicom': request<[token: string, files: string[], options: DicomExportOptions], DicomExportResult | Nothing>(
    'own',
    null,
  ),
  /** Ends what is being written there. It fails then, and its folder goes. */
  'exp.stop': request<[token: string], Nothing>('own', null),
  /** Takes the folder of an export away again. */
  'exp.discard': request<[token: string], Nothing>('own', null),
  'exp.reveal': request<[token: string], Nothing>('own', null),
  'exp.onProgress': event<[progress: ExportProgress]>(),
  'exp.media': request<[token: string, files: string[], options: DicomExportOptions], MediaResult | Nothing>(
    'own',
    null,
  ),
  'exp.mediaTemplate': request<[], string>('own', ''),
  'exp.iso': request<[token: string, label: string], DiscImageResult>('own', { ok: false }),
  'exp.burn': request<[token: string], BurnResult>('own', { ok: false }),
  'exp.onMediaProgress': event<[progress: ExportProgress]>(),

  // Analysis stores and model engines.
  /** The file's content as it is; null when there is none or it is damaged. */
  'vessels.load': request<[key: string], unknown>('own', null),
  'vessels.save': request<[key: string, data: VesselsResult], SaveOutcome>('own', false),
  'vessels.history': request<[patient: string, key: string], VesselsHistoryEntry[]>('own', []),
  'laxPreview.status': request<[], LandmarkModelStatus>('own', { available: false, downloadable: false }),
  'laxPreview.download': request<[], boolean>('own', false),
  'laxPreview.run': request<[view: string, data: Float32Array], LandmarkAnswer>(
    'own',
    new Refusal('Предпросмотр недоступен'),
  ),
  'vurare.status': request<[], HeartModelStatus | Nothing>('own', null),
  'vurare.download': request<[], boolean | Failure>('own', false),
  'vurare.segment': request<[data: Float32Array, shape: number[]], HeartSegmentation | Failure>('own', {
    error: 'bad input',
  }),
  /** The window waits for no contours any more. */
  'vurare.cancel': request<[], boolean>('own', false),
  /** Null when nothing is stored; a failure when something is and can't be read. */
  'vurare.load': request<[key: string], StoredCardiacRecord | Failure | Nothing>('own', null),
  /** With `keepOld` the stored file goes into the history before it is replaced. */
  'vurare.save': request<[key: string, record: CardiacRecord, keepOld?: boolean], SaveOutcome>('own', false),
  'vurare.onProgress': removableEvent<[progress: DownloadProgress]>(),
  'vesselsModel.status': request<[], VesselModelStatus | Nothing>('own', null),
  'vesselsModel.download': request<[what: 'vessels' | 'heart'], boolean | Failure>('own', false),
  'vesselsModel.segment': request<
    [data: Int16Array, shape: number[], model: VesselModelName, keep: string[]],
    VesselSegmentation | Failure
  >('own', { error: 'bad input' }),
  /** A search that ends after its coarse pass gives the model free. */
  'vesselsModel.release': request<[], boolean>('own', false),
  'vesselsModel.cancel': request<[], boolean>('own', false),
  'vesselsModel.onProgress': removableEvent<[progress: VesselModelProgress]>(),

  // Dictation.
  'speech.state': request<[], SpeechState | Nothing>('own', null),
  /** Null while another download runs. */
  'speech.get': request<[second?: boolean], SpeechDownload | Nothing>('own', null, exactlyTrue),
  'speech.start': request<[study: string], SpeechStart | Nothing>('own', null),
  /** The number of the recording that was kept, if any. The last phrase arrives before this answer. */
  'speech.stop': request<[], number | true>('own', true),
  'speech.audio': notice<[samples: Float32Array]>('dictating'),
  'speech.onText': event<[text: RecognisedText]>(),
  'speech.onVoice': event<[on: boolean]>(),
  'speech.onProgress': event<[progress: SpeechProgress]>(),
  /** Dictation ended without this window asking for it. */
  'speech.onEnded': event<[reason: DictationEnd]>(),

  // Report.
  'report.templates': request<[], ReportTemplate[]>('own', []),
  /** Own templates as they were before they were deleted or saved anew, for the reports that were begun with them. */
  'report.formerTemplates': request<[], ReportTemplate[]>('own', []),
  'report.aiKb': request<[], KnowledgeBase | Nothing>('own', null),
  'report.aiState': request<[fresh: boolean], CloudState>('own', { net: false }, truthy),
  'report.aiParse': request<[query: ParseQuery], AssistantAnswer<PhraseReading>>('own', null),
  'report.aiAdvise': request<[query: AdviceQuery], AssistantAnswer<Advice>>('own', null),
  'report.aiStyle': request<[query: StyleQuery], AssistantAnswer<{ text: string }>>('own', null),
  'report.aiDraft': request<[query: DraftRequest], DraftAnswer | Nothing>('own', null),
  'report.aiAcked': request<[], boolean>('own', false),
  'report.aiAck': request<[], boolean>('own', false),
  'report.saveTemplates': request<[list: ReportTemplate[]], boolean>('own', false),
  /** Null when nothing was chosen. */
  'report.importDocx': request<[folder: boolean], TemplateImport | Nothing>('own', null, truthy),
  /** These two and `setForm` take only a file that an import named. */
  'report.paragraphsOf': request<[file: string], string[] | Nothing>('own', null),
  'report.parseAt': request<[file: string, marks: ImportMarks], ImportItem | ImportFailure | Nothing>('own', null),
  /**
   * Without a source the doctor chooses one; null removes the form. A file without a line for the description is refused.
   * Fails for a file that is no Word document.
   */
  'report.setForm': request<[id: string, source?: string | { copyOf: string } | null], boolean | 'no-description'>(
    'own',
    false,
  ),
  /** Filled-in values of a template's own form that no report replaces. */
  'report.keptInForm': request<[id: string], string[]>('own', []),
  'report.hasForm': request<[id: string], boolean>('own', false),
  'report.savePack': request<[pack: TemplatePack], { file: string } | Nothing>('own', null),
  /** `skipped` counts the templates beyond the limit. */
  'report.loadPack': request<[], (TemplatePack & { skipped: number }) | { error: 'bad-file' } | Nothing>('own', null),
  'report.word': request<
    [name: string, parts: ReportParts, fields: FormFields, templateId: string, frames?: WordFrame[]],
    /** `former`: the form names its earlier patient in a place that the program can't fill, so nothing was written. */
    { file: string; inForm: boolean; former?: string } | Nothing
  >('own', null),
  /** Null takes the report that was copied last off the clipboard. */
  'report.copy': request<[parts: ReportParts | null], boolean>('own', false),
  /** For the paste key: the study that the window is on, and its report, or why there is none to paste. */
  'report.current': whenOpen(
    notice<[parts: ReportParts | null, study: string, why?: string, patient?: string | null, name?: string]>('own'),
  ),
  /** The panel's own window got or lost the focus. */
  'report.windowFocus': notice<[focused: boolean]>('viewer'),
  'report.pasteGet': request<[], (PasteKeyState & { keys: string[]; mac: boolean }) | Nothing>('own', null),
  'report.pasteSet': request<[next: PasteSettings], PasteKeyState | Nothing>('own', null),
  'report.testKey': request<[], { text: string; html: string }>('own', new Refusal('no such request')),
  /** Null when there is none. `setAside`: there was an unreadable one, which is kept under another name. */
  'report.load': request<[uid: string], ReportFile | { setAside: true } | Nothing>('own', null),
  /** "behind": another window saved it after `seen`, which is when the report was saved that the sender knows. */
  'report.save': request<[uid: string, data: ReportFile | null, seen?: number | null], boolean | 'behind'>(
    'own',
    false,
  ),
  /** Another window saved the report of this study. */
  'report.onSaved': event<[uid: string]>(),
  /** The paste key took what this window gave for the study. */
  'report.onPasted': event<[study: string]>(),

  // Notes and the last members.
  /** As for a report. */
  'notes.load': request<[uid: string], NotesFile | { setAside: true } | Nothing>('own', null),
  /** False when the notes were not saved; a failure of the disk fails the request. */
  'notes.save': request<[uid: string, update: NotesUpdate], boolean>('own', false),
  /** The page has notes, contours or exported files that are not on disk yet. */
  'notes.unsaved': notice<[unsaved: boolean]>('own'),
  /** Another viewer saved notes or marks of a study that is open here, such as regions on computed series. */
  'notes.onDerivedRegions': event<[uid: string]>(),
  /** Ends the unpacking of the archive with this name. */
  stopUnpacking: request<[name: string], Nothing>('own', null),
  onZipProgress: event<[progress: ArchiveProgress]>(),
  onMenu: event<[command: string]>(),
};

type Contract = typeof contract;
export type MemberName = keyof Contract;

/** Names by kind, and the arguments and answers behind a name. */
export type RequestName = { [K in MemberName]: Contract[K] extends { kind: 'request' } ? K : never }[MemberName];
export type NoticeName = { [K in MemberName]: Contract[K] extends { kind: 'notice' } ? K : never }[MemberName];
export type EventName = { [K in MemberName]: Contract[K] extends { kind: 'event' } ? K : never }[MemberName];

type Signature<K extends MemberName> = NonNullable<Contract[K]['types']>;
export type Arguments<K extends MemberName> = Parameters<Signature<K>>;
export type Answer<K extends RequestName> = ReturnType<Signature<K>>;

type Member<K extends MemberName> = K extends RequestName
  ? (...args: Arguments<K>) => Promise<Answer<K>>
  : K extends NoticeName
    ? (...args: Arguments<K>) => void
    : Contract[K] extends Local<infer T>
      ? T
      : Contract[K] extends { removable: true }
        ? (listener: (...values: Arguments<K>) => void) => () => void
        : (listener: (...values: Arguments<K>) => void) => void;

type Family<K extends string> = K extends `${infer F}.${string}` ? F : never;
type InFamily<F extends string> = { readonly [K in MemberName as K extends `${F}.${infer M}` ? M : never]: Member<K> };

/** The page's one object for everything outside the page. */
export type Api = { readonly [K in Exclude<MemberName, `${string}.${string}`>]: Member<K> } & {
  readonly [F in Family<MemberName>]: InFamily<F>;
};

/**
 * Sent to pages on macOS and kept by the bridge itself: whether the window is in the system's full screen,
 * where its own buttons leave the caption.
 */
export const FULL_SCREEN = 'fullScreen';
