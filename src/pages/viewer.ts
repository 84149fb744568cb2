import { startDicom } from '../dicom/dicom.ts';
import { showArchiveProgress } from '../kit/archiveProgress.ts';
import { startBrandSign } from '../kit/brandSign.ts';
import { startHotkeys } from '../kit/hotkeys/hotkeys.ts';
import { startIcons } from '../kit/look/icons.ts';
import { startMediaOffer } from '../kit/mediaOffer.ts';
import { startProgress } from '../kit/progress.ts';
import { followTheme } from '../kit/theme.ts';
import { showCaption } from '../shell/caption.ts';
import { startViewerWindow } from '../viewer/viewerWindow.ts';

followTheme();
startIcons();
void showCaption();
startBrandSign();
startHotkeys();
startProgress();
// The study database is not built yet.
startMediaOffer({ canCopy: false });
startDicom();
startViewerWindow();
showArchiveProgress();
