/*
 * Starts the page of the study database: the shared page setup comes first, then the tag window,
 * the study programs, export and network, and the database window last, once these are in place.
 */
import './database.css';
import { programIds } from 'programs:ids';
import { startDatabaseWindow } from '../database/databaseWindow.ts';
import { StudyPrograms } from '../database/opening/studyPrograms.ts';
import { startTagWindow } from '../dicom/tags/tagWindow.ts';
import { startDatabaseExport } from '../export/databaseExport.ts';
import '../kit/look/fonts.ts';
import { startPage } from '../kit/startPage.ts';
import { startDatabaseNetwork } from '../network/databaseNetwork.ts';
import { showCaption } from '../shell/caption.ts';

startPage();
void showCaption();
startTagWindow();
StudyPrograms.install(programIds);
startDatabaseExport();
startDatabaseNetwork();
startDatabaseWindow();
