import { expect, test } from 'vitest';
import { brokenLinks, malformedChapters, unknownLabels } from '../scripts/manual/check.mjs';

test('every label that the manual names is one of the program', () => expect(unknownLabels()).toEqual([]));

test('links lead to chapters, and pictures exist and are shown', () => expect(brokenLinks()).toEqual([]));

test('chapters are well formed and alike in all languages', () => expect(malformedChapters()).toEqual([]));
