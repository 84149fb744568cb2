/** Finds the model's pieces in the dictation word for word, so that every dictated word is accounted for. */
import { isRecord } from '../../../base/isRecord.ts';
import { low } from '../../../base/wordEdges.ts';
import { distinct } from '../../language/forms.ts';
import { editorText } from '../editorText.ts';
import { listOf, objectInAnswer } from '../messages.ts';
import { draftSpeech } from '../spokenOrders.ts';
import { FILLER, TOKEN, tidy, tokens } from './words.ts';

/** A piece as the model returned it. */
export interface DraftPiece {
  h: string;
  t: string;
  /** Section numbers from 1; 0 names no section. */
  to: number[];
  /** The doctor took this finding back later. */
  x: boolean;
  /** An impossible value, and the likely one. */
  maybe: { text: string; now: string } | null;
}

export interface PieceAnswer {
  pieces: DraftPiece[];
  concl: unknown;
  /** Words that the model restored by guess. */
  doubt: string[];
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export function readAnswer(raw: string, sectionCount: number): PieceAnswer | null {
  const answer = objectInAnswer(raw);
  const pieces = listOf(answer?.p)
    .filter(isRecord)
    .map(({ h, t, to, x, maybe }) => ({
      h: textOf(h),
      t: textOf(t),
      to: distinct([to].flat().map((n) => (typeof n === 'number' || textOf(n) ? Number(n) : -1))).filter(
        (n) => Number.isInteger(n) && n >= 0 && n <= sectionCount,
      ),
      x: x === true,
      maybe:
        isRecord(maybe) && textOf(maybe.text).trim()
          ? {
              text: textOf(maybe.text).trim(),
              now: String(maybe.now ?? '')
                .trim()
                .slice(0, 60),
            }
          : null,
    }));
  if (!answer || pieces.length === 0) return null;
  const doubt = listOf(answer.doubt)
    .slice(0, 12)
    .map((word) => textOf(word).trim())
    .filter(({ length }) => length > 2);
  return { pieces, concl: answer.concl, doubt };
}

export interface AnchoredPiece {
  piece: DraftPiece;
  /** Where it begins in the dictation. */
  start: number;
  end: number;
  /** The doctor's own characters; the model's copy may have lost a sign or a decimal comma. */
  heard: string;
  /** The model's text, finished. */
  mended: string;
}

const SIGN = /[-−+<>≤≥]/;

/** Walks through a dictation from piece to piece; words that are jumped over go to `onSkipped`. */
export function createCursor(said: string, onSkipped: (phrase: string) => void) {
  const spans = [...said.matchAll(TOKEN)].map(({ 0: token, index }) => ({
    token: low(token),
    start: index,
    end: index + token.length,
  }));
  let position = 0;

  function skipTo(place: number): void {
    const skipped = spans.slice(position, place);
    position = place;
    if (skipped.every(({ token }) => FILLER.test(token))) return;
    // The doctor may file the phrase as it is, so «1,5» and «−40» must stay the numbers they are.
    const separator = (start: number) => {
      const before = said.slice(Math.max(0, start - 2), start + 1);
      if (/^\d[.,]\d$/.test(before)) return before[1];
      return /^\s?[-−+<>≤≥]\d$/.test(before) ? ` ${said[start - 1]}` : ' ';
    };
    onSkipped(
      skipped
        .map(({ token, start }) => separator(start) + token)
        .join('')
        .trim(),
    );
  }

  function ownCharacters(from: number, end: number): string {
    const start = SIGN.test(said[from - 1] ?? '') ? from - 1 : from;
    const unit = /^\s?[%°]/.exec(said.slice(end, end + 2))?.[0] ?? '';
    return (said.slice(start, end) + unit).trim() + (/[.!?]/.test(said[end] ?? '') ? '.' : '');
  }

  return {
    /** Null for a piece whose words are not the doctor's, or lie behind the pieces before it. */
    anchor(piece: DraftPiece): AnchoredPiece | null {
      const wanted = tokens(draftSpeech(piece.h).text);
      if (wanted.length === 0) return null;
      const place = spans.findIndex(
        (_, at) => at >= position && wanted.every((token, i) => spans[at + i]?.token === token),
      );
      if (place < 0) return null;
      skipTo(place);
      position = place + wanted.length;
      const { start } = spans[place]!;
      const { end } = spans[position - 1]!;
      const heard = ownCharacters(start, end);
      return { piece, start, end, heard, mended: tidy(editorText(piece.t, said)) };
    },

    /** Takes the words from a character on as not covered by the last piece after all. */
    giveBackFrom(offset: number): void {
      while (position > 0 && spans[position - 1]!.start >= offset) position--;
    },

    finish: () => skipTo(spans.length),
  };
}
