/** A shift's level is a Cyrillic letter in the editor and a Latin code on the wire. It decides the salary. */
const LEVELS = [
  ["0", "0", "Без уровня"],
  ["П", "P", "Первый день"],
  ["СП", "SP", "Сниженный процент"],
  ["Н", "N", "Новичок"],
  ["Ш", "SH", "Штат"],
  ["СШ", "SSH", "Старший штат"],
  ["ПРО", "PRO", "Профи"],
  ["ИФ", "IF", "Индивидуальная фотосессия"],
] as const;

type Table = Readonly<Record<string, string>>;

export const STATUS_CODES: readonly string[] = LEVELS.map(([letter]) => letter);
export const LEVEL_TO_CODE: Table = Object.fromEntries(LEVELS.map(([letter, code]) => [letter, code]));
export const CODE_TO_LEVEL: Table = Object.fromEntries(LEVELS.map(([letter, code]) => [code, letter]));
export const STATUS_LABELS: Table = Object.fromEntries(
  LEVELS.map(([letter, , name]) => [letter, `${letter} — ${name}`]),
);

/** Old records also spell «Н» and «Ш» with the Latin letters that look like them. */
const STORED_LEVELS: Table = { ...CODE_TO_LEVEL, H: "Н", W: "Ш" };

/** The letter of a stored shift's level. A code that is not known stays as it is. */
export function levelOfCode(code: string): string {
  const trimmed = code.trim() || "0";
  return STORED_LEVELS[trimmed.toUpperCase()] ?? trimmed;
}

/** What decides a person's level on a shift, as their card in the roster says it. */
interface LevelOnCard {
  /** A code; empty while nobody has chosen one. */
  level_code: string;
  /** Told only while the card has no level, or that of a first day. */
  first_shift_date?: unknown;
}

export function isLevelUndecided(code: string): boolean {
  return code === "" || code === "P";
}

/** A code. Everybody has one first day: whose card names no other level is a newcomer from the next day on. */
export function levelOnShift({ level_code: code, first_shift_date: first }: LevelOnCard, date: string): string {
  if (!isLevelUndecided(code)) return code;
  return typeof first === "string" && first !== "" && first < date ? "N" : "P";
}

export function statusOptionLabel(letter: string | null | undefined): string {
  return letter ? (STATUS_LABELS[letter] ?? letter) : "—";
}
