/** The group of an own template that was given none. */
export const OWN_GROUP = 'Свои шаблоны';

export const MOST_OWN_TEMPLATES = 300;
export const LONGEST_NAME = 120;
export const LONGEST_GROUP = 80;

/** Stands in the place of a template's id for the clinic's form, which serves every template without its own. */
export const COMMON_FORM = '_common';
