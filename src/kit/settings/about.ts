/*
 * Draws the section about the program: its version, legal documents, details for support, and
 * buttons to copy them, open the site or reset the settings. The details block is both what is
 * shown and the source of the copied text, so the two agree. Without `setup` the section is still
 * drawn, only with the facts about the program left empty.
 */
import type { AppInfo, LegalDocument } from '../../base/records/program.ts';
import { el } from '../dom.ts';
import { CHOICES } from '../preferences/sections.ts';
import { currentValue } from './choices.ts';
import { action, type Fact, facts, item, row } from './controls.ts';
import { resetPreferences } from './reset.ts';
import type { SettingsDialog } from './settingsDialog.ts';

const DOCUMENTS: [LegalDocument, string][] = [
  ['license', 'Лицензионный договор'],
  ['privacy', 'Политика конфиденциальности'],
  ['act', 'Акт для организаций'],
];

/** The version as the doctor knows it. */
export function versionLabel(setup: AppInfo | null): string {
  // A public version "2" with codename "X" gives "Version 2 «X»"; without a public version the
  // technical one stands in its place.
  if (!setup) return '';
  const { version, publicVersion, codename } = setup;
  return `${publicVersion ? `Version ${publicVersion}` : version}${codename ? ` «${codename}»` : ''}`;
}

/** The technical version, where the doctor knows another one. */
export const buildFact = (setup: AppInfo | null): Fact[] =>
  setup?.publicVersion ? [['Сборка', setup.version, 'data']] : [];

/**
 * `buildFact` adds a line only where the label shows a public version, so the technical one is not
 * told twice.
 */
function supportFacts(setup: AppInfo): Fact[] {
  return [
    ['Программа', `Quillora ${versionLabel(setup)}`, 'data'],
    ...buildFact(setup),
    ['Система', `${setup.os}, ${setup.arch}`, 'data'],
    ['Оболочка / движок / среда', [setup.shell, setup.engine, setup.runtime].join(' / '), 'data'],
    ['Номер установки', setup.installId, 'data'],
    ['Настройки и заметки', setup.userData, 'data'],
    ['Данные в «Документах»', setup.docs, 'data'],
  ];
}

/**
 * A stored value that matches no option has no label; it is then shown raw and marked as data,
 * which exempts it from translation. Language names are exempt too.
 */
function currentFacts(zoom: number): Fact[] {
  return CHOICES.map((choice) => {
    const value = currentValue(choice, zoom);
    const label = choice.opts.find(([option]) => option === value)?.[1];
    return label && choice.key !== 'osr_lang' ? [choice.title, label] : [choice.title, label ?? value, 'data'];
  });
}

/** The block as lines of text, in the language in which the doctor sees it. */
const asText = (block: Element) =>
  [...block.querySelectorAll('h3, dt, p')]
    .map((part) =>
      part.tagName === 'DT' ? `${part.textContent}: ${part.nextElementSibling?.textContent}` : `\n${part.textContent}`,
    )
    .join('\n');

export function drawAbout(dialog: SettingsDialog): HTMLElement[] {
  const { setup, zoom } = dialog;
  const details = el(
    'details',
    {},
    el('summary', {}, 'Данные для поддержки'),
    facts(setup ? supportFacts(setup) : []),
    el('h3', {}, 'Текущие настройки'),
    facts(currentFacts(zoom)),
    el('p', {}, 'Распознавание речи: sherpa-onnx (лицензия Apache-2.0), модель русской речи (лицензия MIT).'),
  );

  const documents = DOCUMENTS.map(([id, name]) => action(id, name, () => void api.legal.open(id)));
  // The text is read at the press, also from a closed block. The button changes its words only
  // after the copying has succeeded.
  const copy = action('copy', 'Скопировать сведения', async (button) => {
    await api.net.copy(asText(details));
    button.textContent = 'Скопировано';
  });
  const site = action('site', 'Сайт и поддержка', async (button) => {
    await api.openContact('help');
    button.textContent = 'Открывается в браузере';
  });
  // Gets the whole dialog, whereas the facts above use the `setup` and `zoom` read when the
  // section was drawn.
  const reset = action('reset', 'Сбросить настройки', () => void resetPreferences(dialog), 'danger');

  return [
    el('p', { className: 'st-program no-i18n' }, `Quillora ${setup?.version ?? ''} · ${setup?.os ?? ''}`),
    item('Документы', row(...documents)),
    details,
    row(copy, site, reset),
  ];
}
