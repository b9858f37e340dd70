// One preference that a person has changed on two devices.
import { isRecord, parseJson } from "../../lib/parse";

const isNote = (key: string) => /^tq:[a-z]+note:/.test(key);

/** A note, or a record of several choices: neither device may take along what was written or chosen on the other. */
export function isJoinable(key: string, text: string | null): boolean {
  return isNote(key) || isRecord(parseJson(text));
}

function joinNotes(before: string, own: string, theirs: string): string {
  const linesOf = (text: string) => (text ? text.split("\n") : []);
  const [known, mine, others] = [linesOf(before), linesOf(own), linesOf(theirs)];
  const isKept = (line: string) => !line.trim() || others.includes(line) || !known.includes(line);
  const added = others.filter((line) => line.trim() && !mine.includes(line) && !known.includes(line));
  return [...mine.filter(isKept), ...added].join("\n");
}

function joinRecords(before: unknown, own: Record<string, unknown>, theirs: Record<string, unknown>): string {
  const known = isRecord(before) ? before : {};
  const isChanged = (name: string) => JSON.stringify(own[name]) !== JSON.stringify(known[name]);
  const chosen = Object.keys({ ...known, ...own }).filter(isChanged);
  return JSON.stringify({ ...theirs, ...Object.fromEntries(chosen.map((name) => [name, own[name]])) });
}

/** `before` is what both started from. Of a single choice, the other device's stands. */
export function joinPref(key: string, before: string | null, own: string | null, theirs: string | null): string | null {
  if (isNote(key)) return joinNotes(before ?? "", own ?? "", theirs ?? "") || null;
  const [mine, others] = [parseJson(own), parseJson(theirs)];
  return isRecord(mine) && isRecord(others) ? joinRecords(parseJson(before), mine, others) : theirs;
}
