import { pluralize } from "../../../lib/text";
import { PLURAL, VALUE } from "./phrases";

const PLACEHOLDER = /(\{[^{}]*\})/;
const NUMBER = /\d+(?:\s\d{3})*(?:[.,]\d+)?/g;

function toExpression(key: string): RegExp {
  // Literal text and placeholders in turn.
  const parts = key.split(PLACEHOLDER);
  const source = parts
    .map((part, index) => {
      const literal = part.replace(/[.*+?^$()[\]\\]/g, "\\$&");
      if (index % 2 === 0) return literal.replaceAll("|", "\\|");
      if (part.includes("|")) return `(?:${literal.slice(1, -1)})`;
      // "Добавить выход" is no count of shifts.
      const isCount = parts[index + 1] === " " && parts[index + 2]?.includes("|");
      return `(?<v${part.slice(1, -1)}>.*?${isCount ? "\\d" : ""})`;
    })
    .join("")
    // A value at an edge may have been markup, which leaves nothing in this text node.
    .replace(/^\(\?<v[^)]*\) /, "(?:$&)?")
    .replace(/ \(\?<v[^)]*\)$/, "(?:$&)?")
    .replaceAll(" ", "\\s+");
  return new RegExp(`^${source}$`);
}

export function readNumber(text: string | undefined): number | undefined {
  return text ? Number(text.replace(/\s/g, "").replace(",", ".")) : undefined;
}

function chooseForm([one = "", few = "", many]: string[], count: number): string {
  if (many === undefined) return count === 1 ? one : few;
  return Number.isInteger(count) ? pluralize(count, one, few, many) : few;
}

/** A dictionary entry with values or plural forms in it. */
export class Pattern {
  /** The words that the key itself brings: the more there are, the surer a match. */
  readonly ownLetters: number;
  private readonly anchor: string;
  private expression: RegExp | undefined;

  constructor(
    readonly key: string,
    private readonly translation: string,
  ) {
    const words = key.replace(PLURAL, " ").match(/\p{L}+/gu) ?? [];
    this.anchor = words.reduce((longest, word) => (word.length > longest.length ? word : longest), "");
    this.ownLetters = key.replace(/\|[^}]*|\P{L}/gu, "").length;
  }

  /** The values by their numbers, or null. Most patterns fail the cheap test and are never compiled. */
  match(phrase: string): string[] | null {
    if (!phrase.includes(this.anchor)) return null;
    this.expression ??= toExpression(this.key);
    const found = this.expression.exec(phrase);
    return found && Object.keys(found.groups ?? {}).map((_, index) => found.groups?.[`v${index}`] ?? "");
  }

  /** `outerCount` is a number that stands before the text in an element of its own. */
  fill(phrase: string, values: readonly string[], outerCount?: number): string {
    const withValues = (text: string) => text.replace(VALUE, (_, index: string) => values[Number(index)] ?? "");
    const parts = this.translation.split(PLURAL);
    const numbersIn = (from: number, to?: number) => withValues(parts.slice(from, to).join(" ")).match(NUMBER);
    return parts
      .map((part, index) => {
        if (index % 2 === 0) return withValues(part);
        const nearest = readNumber(numbersIn(0, index)?.at(-1) ?? numbersIn(index + 1)?.[0]);
        return chooseForm(part.split("|"), nearest ?? outerCount ?? this.countOfRussianForm(phrase));
      })
      .join("")
      .trim();
  }

  /** With no number in sight, the Russian form itself tells one, a few or many. */
  private countOfRussianForm(phrase: string): number {
    const [one = "", few = ""] = this.key.split(PLURAL)[1]?.split("|") ?? [];
    const holds = (form: string) => ` ${phrase.replace(/\P{L}+/gu, " ")} `.includes(` ${form} `);
    if (holds(one)) return 1;
    return holds(few) ? 2 : 5;
  }
}
