/*
 * Checks the rail blocks of inventory, leads and shifts by rendering them with small records and
 * comparing the text of their lines. Most tests go through `lines`, which finds a block by key and
 * flattens its markup; others look at the raw markup for escaping and for gaps in empty data. The
 * note test works on a live element instead, since it depends on focus and on patching. Page
 * globals are stubbed anew before each test.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { RailBlock } from "../../contracts/layout";
import { LEADS_BLOCKS } from "../../modules/hiring/leads/rail";
import { INVENTORY_BLOCKS } from "../../modules/inventory/rail";
import { SHIFTS_BLOCKS } from "../../modules/shifts/rail";
import { patch } from "../dom/patch";
import { noteBlock } from "./rail-blocks";

// The imports above have run by now, so these stubs reach only code that reads the globals when it
// is called.
beforeEach(() => {
  const page = {
    state: { summaryCity: "a", shiftWeekStart: "2026-07-13" },
    formatMoney: (amount: number) => `${amount}₽`,
    formatDayShort: (date: string) => date.slice(8),
    cityDateIso: () => "2026-07-16",
  };
  for (const [name, value] of Object.entries(page)) vi.stubGlobal(name, value);
});

/** The block's head and rows, one per line. */
function lines<Data>(blocks: readonly RailBlock<Data>[], key: string, data: Data): string[] {
  const host = document.createElement("div");
  // An unknown key renders as no lines at all, so a mistyped one fails the comparison instead of
  // throwing.
  host.innerHTML = blocks.find((block) => block.key === key)?.render(data).markup ?? "";
  // A line without child elements is its own single cell; otherwise the children's texts are
  // joined, as in "Avito: 2".
  const cells = (line: Element) => [...(line.children.length ? line.children : [line])].map((cell) => cell.textContent);
  return [...host.querySelectorAll(".dash-head, .msum-row, .dash-empty, .dash-foot")].map((line) =>
    cells(line).join(": "),
  );
}

it("the equipment's value leaves out what is written off and what has no price", () => {
  const equipment = [
    { status: "issued", cost: "300" },
    { status: "repair", cost: 100 },
    { status: "in_stock", cost: "?" },
    { status: "written_off", cost: 900 },
  ];
  // 300 as text plus 100 make 400. Three units are not written off and two of them have a price,
  // hence 2/3 and a mean of 400 / 2 = 200.
  expect(lines(INVENTORY_BLOCKS, "value", { equipment })).toEqual([
    "Стоимость парка: 400₽",
    "Единиц с ценой: 2/3",
    "Средняя цена: 200₽",
    "В ремонте (заморожено): 100₽",
  ]);
});

it("lead sources are grouped, named from the table and shown as text", () => {
  const leads = [{ source: "<img>" }, { source: " avito " }, { source: "avito" }, {}];
  // The head counts groups, not leads: both spellings of avito merge once trimmed, and a lead
  // without a source goes under "—".
  expect(lines(LEADS_BLOCKS, "sources", { leads })).toEqual(["Источники лидов: 3", "Avito: 2", "<img>: 1", "—: 1"]);
});

it("lead counts add up as numbers, and a stuck lead outside the list keeps its days", () => {
  const data = {
    leads: [{ id: 7, name: "Аня" }],
    counts: { new: "2", callback: 1, scheduled: 5, archived: 90 },
    stuck: { 7: { days: 3 }, 8: { days: 9 }, 9: null },
  };
  // The total is 2 + 1 + 5 = 8 without the 90 archived, and 5 of 8 is 62.5, rounded to 63. Lead 8
  // is not in the list, so it shows "—" but keeps its 9 days and its first place.
  expect(["queue", "conversion", "stuck"].map((key) => lines(LEADS_BLOCKS, key, data))).toEqual([
    ["Очередь обзвона: 3", "Новые: 2", "Перезвонить: 1", "Не ответили: 0"],
    ["Конверсия в запись: 63 %", "Всего лидов: 8", "Записаны: 5", "Отказы: 0"],
    ["Застрявшие лиды: 3", "—: 9 дн", "Аня: 3 дн", "—: 0 дн"],
  ]);
});

it("no text of a record becomes markup in any block", () => {
  const text = "<img>";
  const record = { id: 1, name: text, holder_name: text, category: text, source: text };
  const stock = {
    equipment: ["issued", "repair"].map((status) => ({ ...record, status })),
    inventory: [{ ...record, status: "working", qty: 0 }],
  };
  // The stuck key matches the record's id, so the name can reach that block as well.
  const leads = { leads: [{ ...record, status: text }], stuck: { 1: {} } };
  const drawn = [
    ...INVENTORY_BLOCKS.map((block) => block.render(stock)),
    ...LEADS_BLOCKS.map((block) => block.render(leads)),
    ...SHIFTS_BLOCKS.map((block) => block.render({ [`${text}${text}${text}|${text}`]: [record] })),
  ].join("");
  // The first check proves that the text was drawn at all; without it, blocks that show nothing
  // would pass the second.
  expect([drawn.includes("&lt;img&gt;"), drawn.includes(text)]).toEqual([true, false]);
});

it("a focused note gives way to the next city's note, which is shown exactly as stored", ({ onTestFinished }) => {
  // The host has to be in the document, or the field could not take focus.
  const host = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => {
    host.remove();
    for (const city of ["a", "b"]) localStorage.removeItem(`tq:annote:${city}`);
  });
  localStorage.setItem("tq:annote:a", "первый город");
  localStorage.setItem("tq:annote:b", "\n</textarea>второй");
  patch(host, noteBlock("tq:annote:a", ""));
  host.querySelector("textarea")?.focus();
  patch(host, noteBlock("tq:annote:b", ""));
  // The leading line break would be lost if the parser took it for its own, and the closing tag
  // would cut the note short if it were not escaped.
  expect(host.querySelector("textarea")?.value).toBe("\n</textarea>второй");
});

it("the week's emptiest days come first, and a self-booking is no risk", () => {
  const slots = {
    "2026-07-13|11:00": [
      { name: "А", status: "requested" },
      { name: "Б", status: "quit" },
    ],
  };
  // The 13th has one of its 19 places filled, so it comes last, behind the empty days that end
  // with the 19th.
  expect(lines(SHIFTS_BLOCKS, "gaps", slots).slice(-2)).toEqual(["19: 0/19", "13: 1/19"]);
  expect(lines(SHIFTS_BLOCKS, "risk", slots)).toEqual(["Под риском срыва: 1", "Уволился: 1"]);
});

it("every block has something to say before its board has read anything", () => {
  const drawn = [...INVENTORY_BLOCKS, ...LEADS_BLOCKS, ...SHIFTS_BLOCKS].map((block) => block.render({}).markup);
  // Collects the faulty markup itself, so that a failure shows which block broke.
  expect(drawn.filter((markup) => !markup.includes("dash-head") || /NaN|undefined/.test(markup))).toEqual([]);
});
