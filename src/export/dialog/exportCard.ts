/** The export dialog's controls: what they hold, and which of them a choice shows. */
import { ANON } from '../../dicom/patient/patientWords.ts';
import { el } from '../../kit/dom.ts';
import { anonymousId } from '../names.ts';
import { type Choices, canChoose, type Format, type What } from './choices.ts';
import { button, checkBox, choiceRow, choicesDialog, group, note, row, sourceLine, stateLine } from './controls.ts';
import type { ExportSource } from './source.ts';

const WHAT: [What, string][] = [
  ['image', 'Этот снимок'],
  ['series', 'Серия'],
  ['range', 'Часть серии'],
  ['study', 'Всё исследование'],
  ['keys', 'Ключевые'],
];
const FORMATS: [Format, string][] = [
  ['dicom', 'DICOM'],
  ['png', 'PNG'],
  ['jpeg', 'JPEG'],
  ['video', 'Видео'],
];
const SIZES: [number, string][] = [
  [1, 'Как в файле'],
  [2, '×2'],
  [4, '×4'],
];
const SPEEDS = [5, 10, 15, 25].map((fps): [number, string] => [fps, `${fps} кадров/с`]);
const LONGEST_IDENTITY = 64;

const IDENTITY_NOTE =
  'Убираются имя, ID, дата рождения, учреждение и аппарат, врачи и операторы, номер направления, адреса и телефоны, комментарии и пометки поверх снимка, в том числе во вложенных блоках. UID заменяются новыми, имя и ID пациента стираются и из описаний. Остаются дата исследования, пол, возраст и все параметры серий. УЗИ, снимки экрана, страницы дозы и сканы документов не записываются, если в файле не сказано, что имени на картинке нет: его часто печатают прямо на ней.';
const PICTURE_NOTE =
  'Окно WL/WW, цвет, поворот и толстый срез — как сейчас на экране. Данные пациента на картинку не попадают.';
const KEYS_HINT = 'Ключевые изображения выгружаются картинками PNG или JPEG';
const ID_OF_ANOTHER = 'Этот ID уже дан другому пациенту: PACS объединит их исследования';
const RESLICED = 'DICOM записывается из исходных срезов (реконструкции — в PNG, JPEG или видео)';

const textField = (id: string, ariaLabel: string, value = '') =>
  el('input', { id, ariaLabel, value, className: 'field', maxLength: LONGEST_IDENTITY, spellcheck: false });

/**
 * The shown slice comes as a function because the fields are built before there is a source; it is
 * asked at the click.
 */
function sliceField(id: string, title: string, shownSlice: () => number) {
  const input = el('input', { id, ariaLabel: title, className: 'field', type: 'number', min: '1' });
  const take = button(`${id}-shown`, 'Текущий срез');
  take.onclick = () => {
    // Fires no change event, which does no harm here: the rules of the card don't look at slice
    // numbers.
    input.valueAsNumber = shownSlice();
  };
  return { input, element: row(title, el('div', { className: 'exp-inline' }, input, take)) };
}

/**
 * One card serves every export of the window, so its controls keep their state from one opening to
 * the next. `open` has to come first, as the rules read `source`. After that every change in the
 * body runs `applyRules`, which reads all choices anew and corrects, disables and hides controls
 * to match.
 */
export class ExportCard {
  source!: ExportSource;
  readonly go = button('exp-go', '', 'button primary');
  readonly reveal = button('exp-reveal', 'Показать в Finder');
  readonly stop = button('exp-stop', 'Остановить');
  readonly state = stateLine('exp-state');

  private readonly line = sourceLine('exp-source');
  private readonly what = choiceRow('exp-what', 'Что', WHAT, 'series');
  private readonly format = choiceRow('exp-format', 'Формат', FORMATS, 'dicom');
  /**
   * The index counts from 0 and the field from 1: index 11 gives slice 12. The viewport is there
   * whenever this can be clicked, because the range is hidden without one.
   */
  private readonly first = sliceField('exp-first', 'Со среза', () => this.source.viewport!.index + 1);
  private readonly last = sliceField('exp-last', 'По срез', () => this.source.viewport!.index + 1);
  private readonly zip = checkBox('exp-zip', 'Сохранить одним ZIP-архивом', false);
  private readonly anonymize = checkBox('exp-anon', 'Обезличить (для статей, конференций, второго мнения)', true);
  private readonly name = textField('exp-name', 'Новое имя', ANON);
  private readonly id = textField('exp-id', 'Новый ID');
  /** The ID that stands there by itself. */
  private offered = '';
  /** By ID, the patient who had it first. */
  private readonly owners = new Map<string, string>();
  private readonly keepPrivate = checkBox(
    'exp-private',
    'Оставить private-теги производителя (b-фактор, параметры томографа)',
    true,
  );
  private readonly size = choiceRow('exp-size', 'Размер', SIZES, 2);
  private readonly speed = choiceRow('exp-speed', 'Скорость', SPEEDS, 10);
  private readonly measures = checkBox('exp-measures', 'С измерениями', true);
  private readonly labels = checkBox('exp-labels', 'Буквы сторон и номер среза', true);

  private readonly range = group(this.first.element, this.last.element);
  private readonly identity = group(
    row('Новое имя', this.name),
    row('Новый ID', this.id),
    this.keepPrivate.element,
    note(IDENTITY_NOTE),
  );
  private readonly dicom = group(this.zip.element, this.anonymize.element, this.identity);
  private readonly pictures = group(
    ...[this.size, this.speed, this.measures, this.labels].map(({ element }) => element),
    note(PICTURE_NOTE),
  );

  /**
   * The rules run on each change event in the body. A text field fires it when its entry is
   * finished, not at each letter, so a half-typed ID is not looked up.
   */
  readonly dialog = choicesDialog(
    'export-dialog',
    'Экспорт',
    [this.line, this.what.element, this.format.element, this.range, this.dicom, this.pictures],
    [this.state.element, el('div', { className: 'answers' }, this.reveal, this.stop, this.go)],
    () => this.applyRules(),
  );

  /**
   * Fits the kept choices to a new source. Controls set from code fire no change event, so the
   * rules are applied by hand at the end.
   */
  open(source: ExportSource): void {
    const { viewport } = source;
    this.source = source;
    this.line.textContent = source.line;
    if (viewport) {
      // Both fields get the slice count as their maximum, and the last one also as its value: 120
      // slices start as the range 1 to 120, whatever was typed for the series before.
      this.first.input.max = this.last.input.max = this.last.input.value = String(viewport.count);
      this.first.input.value = '1';
      // The format stays from the last time, so a whole study as pictures falls back to the
      // series. Without a viewport the format becomes DICOM here, and `applyRules` then moves the
      // choice to the study.
      if (viewport.forRange) this.what.value = 'range';
      else if (this.what.value === 'study' && this.format.value !== 'dicom') this.what.value = 'series';
    } else this.format.value = 'dicom';
    // A source that leaves this undefined keeps what was chosen last.
    this.anonymize.input.checked = source.anonymize ?? this.anonymize.input.checked;
    // Must come before `applyRules`, which may record the ID in the field as this patient's.
    this.offerId(source.patient);
    this.reveal.hidden = true;
    this.applyRules();
    this.dialog.open(this.go);
  }

  /**
   * An emptied slice field gives NaN here, which `isRangeWithin` turns down. Name and ID come as
   * typed, with their outer spaces.
   */
  choices(): Choices {
    return {
      what: this.what.value,
      format: this.format.value,
      zip: this.zip.input.checked,
      anonymize: this.anonymize.input.checked,
      name: this.name.value,
      id: this.id.value,
      keepPrivate: this.keepPrivate.input.checked,
      scale: this.size.value,
      fps: this.speed.value,
      measures: this.measures.input.checked,
      labels: this.labels.input.checked,
      first: this.first.input.valueAsNumber,
      last: this.last.input.valueAsNumber,
    };
  }

  /** Each patient has one of their own. What the doctor typed stays. */
  private offerId(patient: string): void {
    // An ID that differs from the offered one was typed and is left alone; an empty field or an
    // untouched offer is filled anew.
    if (this.id.value && this.id.value !== this.offered) return;
    // The map keeps the order of entry, so a patient with several IDs gets the earliest. If A was
    // given one and B another, coming back to A brings A's first ID again.
    const [own] = [...this.owners].find(([, owner]) => owner === patient) ?? [];
    this.id.value = this.offered = own ?? anonymousId();
  }

  /** Two patients with one ID are one to a PACS. */
  private isIdOfAnother(): boolean {
    const { patient } = this.source;
    const id = this.id.value.trim();
    // Asking also claims: an ID without an owner goes to the present patient, and the answer is
    // then false. Later patients with the same ID get true.
    if (!this.owners.has(id)) this.owners.set(id, patient);
    return this.owners.get(id) !== patient;
  }

  private applyRules(): void {
    const { viewport } = this.source;
    // These are the values from before the corrections below. `what` can be outdated after them,
    // so later lines read `this.what.value` again.
    const { what, format, zip, anonymize } = this.choices();
    for (const [value, input] of this.format.inputs) input.disabled = !viewport && value !== 'dicom';
    for (const [value, input] of this.what.inputs) input.disabled = !canChoose(value, format, viewport);
    // The fallbacks fit every format that can stand here. Key images with DICOM, or a study with
    // video, become the series; without a viewport only the study as DICOM is left.
    if (!canChoose(what, format, viewport)) this.what.value = viewport ? 'series' : 'study';
    const keys = this.what.inputs.get('keys')!;
    // The title goes on the label around the radio button, so it covers the words too.
    keys.parentElement!.title = keys.disabled ? KEYS_HINT : '';
    this.what.inputs.get('range')!.parentElement!.hidden = !viewport;

    const isDicom = format === 'dicom';
    // Reads the corrected choice: a range that was just replaced must not leave its fields on
    // show.
    this.range.hidden = this.what.value !== 'range';
    this.dicom.hidden = !isDicom;
    // Lies inside the DICOM group, so it shows only for DICOM that is de-identified.
    this.identity.hidden = !anonymize;
    this.pictures.hidden = isDicom;
    this.speed.element.hidden = format !== 'video';
    if (format === 'video') this.go.textContent = 'Сохранить видео…';
    else this.go.textContent = isDicom && zip ? 'Сохранить ZIP…' : 'Выбрать папку и экспортировать…';
    // The order of the conditions matters: the ID is asked about, and thereby claimed, only for
    // de-identified DICOM. Either branch rewrites the state line, so a change of choice also wipes
    // the last result.
    if (isDicom && anonymize && this.isIdOfAnother()) this.state.say(ID_OF_ANOTHER, true);
    else this.state.say(isDicom && viewport?.isResliced() ? RESLICED : '');
  }
}
