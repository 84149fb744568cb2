/**
 * The columns of the list, from left to right: a row's cells, the headers and the orders of the list all follow this
 * table. Beside its id, a column has the properties of its header.
 */
export const COLUMNS = [
  { id: 'patientName', textContent: 'Пациент' },
  { id: 'patientId', textContent: 'ID' },
  { id: 'birth', textContent: 'Рожд.' },
  { id: 'sex', textContent: 'Пол' },
  { id: 'date', textContent: 'Дата' },
  { id: 'added', textContent: 'Добавлено', title: 'Дата и время первого добавления исследования в список' },
  { id: 'desc', textContent: 'Описание' },
  { id: 'mods', textContent: 'Мод.' },
  { id: 'nseries', textContent: 'Серий', className: 'number' },
  { id: 'count', textContent: 'Изобр.', className: 'number' },
  { id: 'source', textContent: 'Где' },
  { id: 'status', textContent: 'Статус' },
] as const;

export type ColumnId = (typeof COLUMNS)[number]['id'];

/** The list can be sorted by every column but the last. */
export type SortKey = Exclude<ColumnId, 'status'>;

export const isSortKey = (id: string): id is SortKey => id !== 'status' && COLUMNS.some((column) => column.id === id);
