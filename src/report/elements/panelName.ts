import { currentLanguage } from '../../i18n/language.ts';

/** By itself the word is "Description" in English, as in the list of studies. */
export const PANEL_NAME = currentLanguage() === 'en' ? 'Описание исследования' : 'Описание';
