/*
 * Brings up the viewer page in order: its look and caption, then confirmations, hotkeys and
 * progress, then DICOM, and the viewer window after the services it stands on.
 */
import { startDicom } from '../dicom/dicom.ts';
import { showArchiveProgress } from '../kit/archiveProgress.ts';
import { startBrandSign } from '../kit/brandSign.ts';
import { startConfirm } from '../kit/confirm/confirm.ts';
import { byId } from '../kit/dom.ts';
import { startHotkeys } from '../kit/hotkeys/hotkeys.ts';
import { startIcons } from '../kit/look/icons.ts';
import { startMediaOffer } from '../kit/mediaOffer.ts';
import { startProgress } from '../kit/progress/progress.ts';
import { followTheme } from '../kit/theme.ts';
import { showCaption } from '../shell/caption.ts';
import { startViewerWindow } from '../viewer/viewerWindow.ts';

followTheme();
startIcons();
void showCaption();
startBrandSign();
startConfirm();
startHotkeys();
// Asked when needed rather than once at the start: the page counts as empty while its 'empty'
// element is not hidden.
startProgress({ isEmpty: () => !byId('empty').hidden });
// The study database is not built yet.
startMediaOffer({ canCopy: false });
startDicom();
startViewerWindow();
showArchiveProgress();
