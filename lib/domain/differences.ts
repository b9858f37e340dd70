// Long texts beside each other: a paragraph that a colleague has added at the end shows in no beginning.

/** At a glance people read a text of this length whole. */
export const SHORT = 160;
const SENTENCE = /.+?(?:[.!?…]+\s+|\n\s*|$)/gs;

interface Piece {
  text: string;
  /** Nothing for what both texts say. */
  only?: "before" | "now";
}

const sentencesOf = (text: string): string[] => text.match(SENTENCE) ?? [];
const isSame = (one = "", other = "") => one.trim() === other.trim();

/** Both texts in one row, along the longest run of sentences that they share. */
function compare(before: readonly string[], now: readonly string[]): Piece[] {
  /** For each pair of places, how many sentences the rests of both texts share. */
  const rows = [...before, ""].map(() => new Uint16Array(now.length + 1));
  const shared = (old: number, next: number) => rows[old]?.[next] ?? 0;
  for (let old = before.length - 1; old >= 0; old--) {
    for (let next = now.length - 1; next >= 0; next--) {
      const most = isSame(before[old], now[next])
        ? shared(old + 1, next + 1) + 1
        : Math.max(shared(old + 1, next), shared(old, next + 1));
      rows[old]?.set([most], next);
    }
  }
  const pieces: Piece[] = [];
  let old = 0;
  for (const [next, text] of now.entries()) {
    while (old < before.length && !isSame(before[old], text) && shared(old + 1, next) === shared(old, next))
      pieces.push({ text: before[old++] ?? "", only: "before" });
    if (old < before.length && isSame(before[old], text)) {
      pieces.push({ text });
      old += 1;
    } else pieces.push({ text, only: "now" });
  }
  return [...pieces, ...before.slice(old).map((text): Piece => ({ text, only: "before" }))];
}

/** With "…" for each stretch that both texts share. */
export function differences(before: string, now: string): Piece[] {
  const pieces = compare(sentencesOf(before), sentencesOf(now));
  if (pieces.every(({ only }) => only)) return [{ text: now, only: "now" }];
  return pieces.flatMap((piece, place) => {
    if (piece.only) return piece;
    return place > 0 && !pieces[place - 1]?.only ? [] : { text: "… " };
  });
}

/** What `text` says otherwise than the other one. */
export function differencesIn(text: string, other: string): string {
  if (text.length <= SHORT || isSame(text, other)) return text;
  const own = differences(other, text).filter(({ only }) => only !== "before");
  return own
    .map((piece) => piece.text)
    .join("")
    .trim();
}
