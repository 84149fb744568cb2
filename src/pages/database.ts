import './database.css';
import { startDatabaseWindow } from '../database/databaseWindow.ts';
import { startTagWindow } from '../dicom/tags/tagWindow.ts';
import '../kit/look/fonts.ts';
import { startPage } from '../kit/startPage.ts';
import { startDatabaseNetwork } from '../network/databaseNetwork.ts';
import { showCaption } from '../shell/caption.ts';

startPage();
void showCaption();
startTagWindow();
startDatabaseNetwork();
startDatabaseWindow();
