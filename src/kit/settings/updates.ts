/*
 * Draws the section on the program's version and updates, with the switches for what is sent to
 * the developer and the way to support. Update state, support and usage are asked for at each
 * drawing, while the version facts come from the dialog's `setup`. After a check the section is
 * simply drawn again, so the new state arrives by the same path as the first.
 */
import type { UpdateState } from '../../base/records/program.ts';
import { use } from '../registry.ts';
import { buildFact, versionLabel } from './about.ts';
import { action, facts, row, yesNo } from './controls.ts';
import type { SettingsDialog } from './settingsDialog.ts';

declare module '../registry.ts' {
  interface PageModules {
    /** The window's problem report dialog. */
    Support: { open(): void };
  }
}

/**
 * The order matters: `off` outweighs whatever state is reported. A label is preferred to the bare
 * version, and a state not listed here gives an empty text. For example, `downloading` without a
 * percentage reads as 0%.
 */
function updateText({ state, version = '', label, percent = 0, stage, latest, off }: UpdateState): string {
  if (off) return 'эта копия программы обновлений не получает';
  if (state === 'none') return latest ? 'установлена последняя версия' : 'ещё не проверялись';
  if (state === 'available') return label ? `доступна ${label}` : `доступна версия ${version}`;
  if (state === 'downloading') return `загрузка ${percent}%`;
  if (state === 'ready') return label ? `${label} загружена` : `версия ${version} загружена`;
  if (state !== 'error') return '';
  if (stage === 'open') return 'Не удалось открыть образ обновления';
  return stage === 'download' ? 'Не удалось загрузить обновление' : 'не удалось проверить';
}

export async function drawUpdates(dialog: SettingsDialog): Promise<HTMLElement[]> {
  // Nothing is drawn until all three have answered; if another section is opened meanwhile, `draw`
  // in settings.ts discards this result.
  const update = await api.update.status();
  const support = await api.support.info();
  const usage = await api.usage.info();
  const { setup } = dialog;

  // A failed check is swallowed here, and the redraw asks for the status again. It also makes a
  // new button, so the old label needn't be put back.
  const check = action('check', 'Проверить обновления', async (button) => {
    button.textContent = 'Проверяю…';
    await api.settings.checkUpdates().catch(() => null);
    dialog.redraw();
  });
  // Only a status that says `off` disables the check; with no status at all it stays possible.
  check.disabled = !!update?.off;
  const report = action('report', 'Написать в поддержку', () => {
    dialog.close();
    use('Support')?.open();
  });
  report.disabled = !use('Support');

  return [
    facts([
      ['Версия', versionLabel(setup), 'data'],
      ...buildFact(setup),
      ['Обновления', update ? updateText(update) : ''],
      ['Откуда', setup?.updates ?? '', 'data'],
    ]),
    row(check),
    // A service that doesn't answer sends nothing, so there is nothing to switch.
    ...(support
      ? [
          yesNo(
            'auto',
            'Сообщать о сбоях автоматически',
            support.autoErrors !== false,
            api.support.auto,
            'Снимки, имена и папки пациентов не отправляются.',
          ),
        ]
      : []),
    ...(usage
      ? [
          yesNo(
            'usage',
            'Делиться с разработчиком данными об использовании',
            usage.share,
            api.usage.set,
            'Названия кнопок и инструментов, порядок действий и паузы между ними, путь мыши, медленные места, ошибки. Снимки, данные пациентов, описания исследований и названия папок не передаются.',
          ),
        ]
      : []),
    row(report),
  ];
}
