/**
 * Leaves out the phrases hashed to `part`, from 0 to `parts - 1`, and lists those then judged
 * otherwise.
 */
export interface Agreement {
  asked: number;
  wrong: { title: string; phrase: string; went: string }[];
}

export function judgeLeftOut(part: number, parts: number): Promise<{ sections: Agreement; quality: Agreement }>;
