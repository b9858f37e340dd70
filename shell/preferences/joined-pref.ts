// One preference that a person has changed on two devices.
import { isRecord, parseJson } from "../../lib/parse";

const isNote = (key: string) => /^tq:[a-z]+note:/.test(key);

/** A note, or a record of several choices: neither device may take along what was written or chosen on the other. */
export function isJoinable(key: string, text: string | null): boolean {
  return isNote(key) || isRecord(parseJson(text));
}

/** What the other device has added comes along, and what it has taken out goes. */
function joinLines(known: readonly string[], mine: readonly string[], others: readonly string[]): string[] {
  const isKept = (line: string) => !line.trim() || others.includes(line) || !known.includes(line);
  const added = others.filter((line) => line.trim() && !mine.includes(line) && !known.includes(line));
  return [...mine.filter(isKept), ...added];
}

function joinNotes(...versions: [before: string, own: string, theirs: string]): string {
  const [known, mine, others] = versions.map((text) => (text ? text.split("\n") : []));
  return joinLines(known ?? [], mine ?? [], others ?? []).join("\n");
}

const areTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((each) => typeof each === "string");

/** Of a choice within a choice, such as the order of one row of tiles, the same holds. */
function joinChoices(before: unknown, own: unknown, theirs: unknown): unknown {
  if (areTexts(own) && areTexts(theirs)) return joinLines(areTexts(before) ? before : [], own, theirs);
  return isRecord(own) && isRecord(theirs) ? joinRecords(before, own, theirs) : own;
}

function joinRecords(before: unknown, own: Record<string, unknown>, theirs: Record<string, unknown>) {
  const known = isRecord(before) ? before : {};
  const isChanged = (name: string) => JSON.stringify(own[name]) !== JSON.stringify(known[name]);
  const chosen = Object.keys({ ...known, ...own }).filter(isChanged);
  const joined = chosen.map((name) => [name, joinChoices(known[name], own[name], theirs[name])]);
  return { ...theirs, ...Object.fromEntries(joined) };
}

/** `before` is what both started from. Of a single choice, the other device's stands. */
export function joinPref(key: string, before: string | null, own: string | null, theirs: string | null): string | null {
  if (isNote(key)) return joinNotes(before ?? "", own ?? "", theirs ?? "") || null;
  const [mine, others] = [parseJson(own), parseJson(theirs)];
  return isRecord(mine) && isRecord(others) ? JSON.stringify(joinRecords(parseJson(before), mine, others)) : theirs;
}
