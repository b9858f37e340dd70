/*
 * Holds the phrase extraction, the table checks and the dictionary build to small worked cases,
 * and then runs the checks over the product's own sources. Most cases feed in a made-up script or
 * table and compare the phrases or complaints that come back. The last test has no made-up input,
 * so a new interface phrase without its translations fails there.
 */
import { expect, test } from "vitest";
import { createTranslator } from "../../shell/kit/i18n/translator";
import { buildDictionaries } from "../build/dictionaries";
import {
  allRows,
  contradictions,
  fixedPlurals,
  interfacePhrases,
  interfaceSources,
  lacking,
  malformedRows,
  productSources,
  readTables,
  type Table,
  unusedRows,
} from "./check";
import { phrasesOf } from "./extract";

/** A template's source, with `#{…}` for its holes. */
const script = (text: string) => phrasesOf({ path: "screen.ts", text: text.replaceAll("#{", "${") });

// Phrases are compared in the order of finding. A nested text is noted while the outer one is
// still being worked out, so "не выбрана" precedes "Точка: {0}". Two choices multiply: closed or
// not, with `n` or without, give 2 × 2 = 4 wordings of "Смена".
test.each([
  ['toast("Удалить фото? Это доказательство.")', ["Удалить фото?", "Это доказательство."]],
  ["toast(`Сбор #{sum}. Причина: #{reason}`)", ["Сбор {0}.", "Причина: {0}"]],
  ['toast("Прикреплено: " + name)', ["Прикреплено: {0}"]],
  ['show(`#{n} #{pluralize(n, "чек", "чека", "чеков")} · средний #{sum}`)', ["{0} {чек|чека|чеков}", "средний {0}"]],
  [
    'show(`Смена #{closed ? "закрыта" : "идёт"}#{n && `, чеков: #{n}`}`)',
    ["Смена закрыта", "Смена закрыта, чеков: {0}", "Смена идёт", "Смена идёт, чеков: {0}"],
  ],
  ['show(`Точка: #{point || "не выбрана"}`)', ["не выбрана", "Точка: {0}"]],
  [
    'html`<a title="Открыть #{name}" #{on && html`aria-label="Метка"`}>#{icon("x")} Ещё</a>`',
    ["Метка", "Открыть {0}", "Ещё"],
  ],
  ['html`<b data-i18n-skip><i>Рубли</i></b><input value="П" placeholder="Имя"><textarea>Текст</textarea>`', ["Имя"]],
  ['/* Заметка */ if (level === "Ш" || name.includes("удал")) console.warn("Сбой", /ё/)', []],
  ['find({ label: "Расходы", keys: "финансы" }, name.replaceAll("ё", "е"))', ["Расходы"]],
  ["refuse(`Уже продано #{n} шт. — много (напр. «пять»)`)", ["Уже продано {0} шт. — много (напр. «пять»)"]],
])("finds the phrases of %s", (source, phrases) => {
  expect(script(source)).toEqual(phrases);
});

test("a key that the check prints is the one that the page looks up", () => {
  const keys = script(
    "ask(`Закрыть смену за #{day}? Сбор #{sum}. Осталось #{n} #{pluralize(n, 'чек', 'чека', 'чеков')}`)",
  );
  // Paired with the keys by position, so the order must follow the sentences above. 21 takes the
  // first form in Russian, "чек", but the plural in English.
  const english = ["Close {0}?", "Takings {0}.", "{0} {check|checks} left"];
  const translate = createTranslator(Object.fromEntries(keys.map((key, index) => [key, english[index] ?? ""])));
  expect(translate("Закрыть смену за 14.07? Сбор 5 200 ₽. Осталось 21 чек")).toBe(
    "Close 14.07? Takings 5 200 ₽. 21 checks left",
  );
});

test("names what the tables lack, what they have wrong and what they no longer need", () => {
  const phrases = interfacePhrases([{ path: "page/a.html", text: "<p>Да</p><p>Нет</p><!-- Заметка --><p>Ещё</p>" }]);
  const table: Table = {
    path: "page/texts.ts",
    rows: { Да: ["Yes", "Так", "Иә"], Нет: ["No", "", "Жоқ"], Заметка: ["a", "b", "c"], июль: ["a", "b", "c"] },
  };
  // "Нет" has a row, but one of its translations is empty; "Ещё" has no row.
  expect(lacking(phrases, table.rows).map(({ phrase }) => phrase)).toEqual(["Нет", "Ещё"]);
  // "Заметка" stands only in a markup comment, which is no phrase. "июль" is not on the page
  // either, yet is not to be reported.
  expect(unusedRows(phrases, table)).toEqual(["Заметка"]);
  expect(
    contradictions([table, { path: "lib/texts.ts", rows: { Да: ["Yes", "Так", "Иә"], Нет: ["Nope", "", "Жоқ"] } }]),
  ).toEqual(['lib/texts.ts: "Нет" is translated otherwise in page/texts.ts']);
  // One flaw a row: the first loses `{0}` in "Check", the second loses the plural forms in its
  // last text, and the third leaves a brace open.
  const rows: Table["rows"] = {
    "Чек {0}": ["Check", "{0}", "{0}"],
    "{0} {чек|чека|чеков}": ["{0} {a|b|c}", "{0} {a|b|c}", "{0}"],
    "Сбор {0}": ["{0}", "{0}", "{0} {takings"],
  };
  expect(malformedRows({ path: "texts.ts", rows })).toHaveLength(3);
});

test("a count with one form for every number is named, and a share or a limit is not", () => {
  const phrases = [
    "{0} {чек|чека|чеков}",
    "{0} чеков",
    "Загружено: {0} новых чеков",
    "{0} из {1} чеков",
    "Не больше {0} чеков",
  ];
  const named = fixedPlurals(new Map(phrases.map((phrase) => [phrase, "a.ts"])));
  // The phrase is the first quoted part of each complaint. Only the second and third are expected:
  // "из" makes a share and "Не больше" a limit.
  expect(named.map((fault) => fault.split('"')[1])).toEqual(phrases.slice(1, 3));
});

test("an area's dictionary holds what only that area shows, wherever the row stands", async () => {
  const showing = (path: string, ...phrases: string[]) => ({ path, text: `show(${JSON.stringify(phrases)})` });
  // The real tables supply the translations, while two invented scripts decide who shows what.
  // "Отмена" is shown by the shell and by zoo, so it belongs to the common dictionary; "Готово" is
  // shown by zoo alone.
  const sources = [
    ...productSources().filter(({ path }) => path.endsWith("/texts.ts")),
    showing("shell/a.ts", "Отмена"),
    showing("modules/zoo/a.ts", "Отмена", "Готово"),
  ];
  const scripts = await buildDictionaries(sources, ["zoo"], expect.fail);
  expect(scripts.get("i18n-en")).toMatch(/Cancel/);
  expect(scripts.get("i18n-en")).not.toMatch(/Done/);
  expect(scripts.get("i18n-en-zoo")).toMatch(/\{"Готово":"Done"\}/);
});

test("the tables are sound and complete", async () => {
  const sources = productSources();
  const tables = await readTables(sources, expect.fail);
  expect([...tables.flatMap(malformedRows), ...contradictions(tables)]).toEqual([]);
  const phrases = interfacePhrases(interfaceSources(sources));
  expect([lacking(phrases, allRows(tables)), fixedPlurals(phrases)]).toEqual([[], []]);
});
