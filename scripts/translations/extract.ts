import { parseAst } from "vitest/node";
import { asRecord, asRecords, asText, isRecord } from "../../lib/parse";
import { RUSSIAN_LETTER, singleSpaced, splitPhrases } from "../../shell/kit/i18n/phrases";
import type { Source } from "../build/sources";
import { textsOfMarkup } from "./markup";

type Node = Record<string, unknown>;

/** Stands for a value that is known only on the page. */
const VALUE = "\ue000";
/** A nested piece of markup ends the text node, as a line's end ends a phrase. */
const BREAK = "\n";
const HOLE = /\ue001(\d+)\ue001/;
const MOST_WORDINGS = 32;
/** Their first argument is looked for or compared with, not shown. */
const SEARCHES = ["includes", "startsWith", "endsWith", "indexOf", "replace", "replaceAll", "split", "has", "RegExp"];
/** The field in which a command lists the words that find it. */
const SEARCH_WORDS = "keys";

function literalText(node: Node | undefined): string | undefined {
  return node?.type === "Literal" && typeof node.value === "string" ? node.value : undefined;
}

function calleeName(node: Node): string {
  const callee = asRecord(node.callee);
  return asText(callee.name ?? asRecord(callee.property).name);
}

/** The forms handed to `pluralize` or to a helper around it, as "{чек|чека|чеков}". */
function pluralForms(call: Node): string | undefined {
  const forms = asRecords(call.arguments).slice(1).map(literalText);
  const stem = forms[0]?.charAt(0) ?? "";
  // «год, года, лет» share no stem: only the name of the function tells that they belong together.
  const isForm = (form?: string) => form?.startsWith(asRecord(call.callee).name === "pluralize" ? "" : stem);
  const alike = forms.length === 3 && RUSSIAN_LETTER.test(stem) && forms.every(isForm);
  return alike ? `{${forms.join("|")}}` : undefined;
}

/** The children of a node that may hold a text for people. */
function shownParts(node: Node): unknown[] {
  if (node.type === "TSLiteralType" || asRecord(asRecord(node.callee).object).name === "console") return [];
  if (node.type === "BinaryExpression" && /^[=!]==$/.test(asText(node.operator))) return [];
  if (node.type === "Property") return asRecord(node.key).name === SEARCH_WORDS ? [] : [node.value];
  if (node.type === "SwitchCase") return [node.consequent];
  if (!SEARCHES.includes(calleeName(node))) return Object.values(node);
  // One letter put for another, as "е" for "ё", prepares a comparison.
  const [, ...rest] = asRecords(node.arguments);
  return [node.callee, rest.filter((argument) => literalText(argument)?.length !== 1)];
}

function textsOfScript(script: string): string[] {
  const texts: string[] = [];

  function visit(value: unknown): void {
    if (Array.isArray(value)) value.forEach(visit);
    else if (isRecord(value)) texts.push(...wordings(value));
  }

  function asValue(node: Node, standIn = VALUE): string[] {
    for (const part of shownParts(node)) visit(part);
    return [standIn];
  }

  /** Every way to fill the holes; where there are too many, each hole is a value with texts of its own. */
  function fill(text: string, expressions: readonly Node[]): string[] {
    const parts = text
      .split(HOLE)
      .map((part, index) => (index % 2 ? wordings(expressions[Number(part)] ?? {}) : [part]));
    const join = (choices: string[][]) =>
      choices.reduce((heads, tails) => heads.flatMap((head) => tails.map((tail) => head + tail)), [""]);
    if (parts.reduce((count, choices) => count * choices.length, 1) <= MOST_WORDINGS) return join(parts);
    texts.push(...parts.filter((choices) => choices.length > 1).flat());
    return join(parts.map((choices) => (choices.length > 1 ? [VALUE] : choices)));
  }

  function template(node: Node, isMarkup: boolean): string[] {
    const expressions = asRecords(node.expressions);
    const text = asRecords(node.quasis)
      .map(({ value }, index) => (index ? `\ue001${index - 1}\ue001` : "") + asText(asRecord(value).cooked))
      .join("");
    if (!isMarkup || !/<|="/.test(text)) return fill(text, expressions);
    const runs = textsOfMarkup(text.includes("<") ? text : `<i ${text}>`);
    texts.push(...runs.flatMap((run) => fill(run, expressions)));
    return [BREAK];
  }

  function call(node: Node): string[] {
    const name = calleeName(node);
    const forms = pluralForms(node);
    if (!forms) return asValue(node, ["icon", "hintIcon", "map"].includes(name) ? BREAK : VALUE);
    return [name === "pluralize" ? forms : `${VALUE} ${forms}`];
  }

  /** What the expression can read as. Texts nested deeper are noted on the way. */
  function wordings(node: Node): string[] {
    const { type, operator } = node;
    const [left, right] = [asRecord(node.left), asRecord(node.right)];
    const either = (...choices: string[][]) => [...new Set(choices.flat())];
    if (type === "Literal") return [literalText(node) ?? VALUE];
    if (type === "TemplateLiteral") return template(node, false);
    if (type === "TaggedTemplateExpression") return template(asRecord(node.quasi), true);
    if (type === "CallExpression") return call(node);
    if (type === "BinaryExpression" && operator === "+") return fill("\ue0010\ue001\ue0011\ue001", [left, right]);
    if (type === "LogicalExpression" && operator === "&&") {
      visit(left);
      return either([""], wordings(right));
    }
    if (type !== "ConditionalExpression") return asValue(node);
    visit(node.test);
    return either(wordings(asRecord(node.consequent)), wordings(asRecord(node.alternate)));
  }

  visit(parseAst(script, { lang: "ts" }));
  return texts;
}

function toKey(phrase: string): string {
  let count = 0;
  return singleSpaced(phrase)
    .replace(/^\{/, `${VALUE} {`)
    .replace(new RegExp(`${VALUE}(?: ?${VALUE})*`, "g"), () => `{${count++}}`);
}

/** The Russian phrases of a page or a script, written as a dictionary's keys. */
export function phrasesOf({ path, text }: Source): string[] {
  if (!RUSSIAN_LETTER.test(text)) return [];
  const texts = path.endsWith(".html") ? textsOfMarkup(text.replace(/\{\{\w+\}\}/g, VALUE)) : textsOfScript(text);
  const keys = texts.flatMap(splitPhrases).map(({ phrase }) => toKey(phrase));
  return [...new Set(keys.filter((key) => RUSSIAN_LETTER.test(key)))];
}
