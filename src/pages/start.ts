/*
 * Translates the start page, then sets up the brand sign, the update bar and the window, whose
 * start is not awaited.
 */
import './start.css';
import { startBrandSign } from '../kit/brandSign.ts';
import { byId } from '../kit/dom.ts';
import { translatePage } from '../kit/page/translatePage.ts';
import { startWindow } from '../shell/start/startWindow.ts';
import { followUpdate } from '../shell/start/updateStrip.ts';

translatePage();
startBrandSign();
followUpdate(byId('update-bar'));
void startWindow();
