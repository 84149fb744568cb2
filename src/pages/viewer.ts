import { startDicom } from '../dicom/dicom.ts';
import { showArchiveProgress } from '../kit/archiveProgress.ts';
import { startBrandSign } from '../kit/brandSign.ts';
import { startCalcNote } from '../kit/calcNote/calcNote.ts';
import { startHotkeys } from '../kit/hotkeys/hotkeys.ts';
import { startKeyWording } from '../kit/keyWording.ts';
import { drawIcons } from '../kit/look/icons.ts';
import { startMediaOffer } from '../kit/mediaOffer.ts';
import { startProgress } from '../kit/progress.ts';
import { followTheme } from '../kit/theme.ts';
import { followWinter } from '../kit/winter/winter.ts';
import { showCaption } from '../shell/caption.ts';
import { startViewerWindow } from '../viewer/viewerWindow.ts';

followTheme();
drawIcons();
void showCaption();
startBrandSign();
followWinter();
startHotkeys();
startKeyWording();
startCalcNote();
startProgress();
// The study database is not built yet.
startMediaOffer({ canCopy: false });
startDicom();
startViewerWindow();
showArchiveProgress();
