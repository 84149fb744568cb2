import { startDatabaseWindow } from '../database/databaseWindow.ts';
import { startDicom } from '../dicom/dicom.ts';
import { showArchiveProgress } from '../kit/archiveProgress.ts';
import { startBrandSign } from '../kit/brandSign.ts';
import { startConfirm } from '../kit/confirm/confirm.ts';
import { startGlide } from '../kit/glide/glide.ts';
import { startHotkeys } from '../kit/hotkeys/hotkeys.ts';
import { startIcons } from '../kit/look/icons.ts';
import { startMediaOffer } from '../kit/mediaOffer.ts';
import { startProgress } from '../kit/progress/progress.ts';
import { startResizable } from '../kit/resizable/resizable.ts';
import { followTheme } from '../kit/theme.ts';
import { showCaption } from '../shell/caption.ts';

followTheme();
startIcons();
void showCaption();
startBrandSign();
startConfirm();
startGlide();
startResizable();
startHotkeys();
startProgress();
// The study database is not built yet.
startMediaOffer({ canCopy: false });
startDicom();
startDatabaseWindow();
showArchiveProgress();
