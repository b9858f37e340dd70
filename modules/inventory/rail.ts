/*
 * Draws the inventory blocks of the rail. Data comes from the getter given at registration, and
 * each render function turns it into a list or an empty block without keeping anything between
 * calls. Blocks about equipment pass through `ofUnits`, which holds them back until the units are
 * read; the low-stock block tests its own list instead.
 */
import type { Html } from "../../contracts/html";
import type { RailBlock } from "../../contracts/layout";
import type { EquipmentUnit, StockItem } from "../../contracts/rail-data";
import { html, typed } from "../../lib/dom/html";
import { EQUIP_KIND_MAP, EQUIP_KINDS, EQUIP_STATUSES, INV_CATEGORY_MAP, lowStock } from "../../lib/domain/stock-tables";
import { asNumber } from "../../lib/parse";
import { emptyBlock, listBlock, type Row, registerRail } from "../../lib/screen/rail-blocks";
import { grouped, money, ratio, sum } from "../../lib/screen/rail-figures";

interface InventoryData {
  equipment?: readonly EquipmentUnit[];
  equipTotals?: Readonly<Record<string, number>>;
  inventory?: readonly StockItem[];
}

function withStatus({ equipment = [] }: InventoryData, status: string): EquipmentUnit[] {
  return equipment.filter((unit) => unit.status === status);
}

/**
 * Empty pieces are dropped before joining, so a unit without a holder shows its name alone, with
 * no dangling dot.
 */
function unitRow(unit: EquipmentUnit, holder?: string): Row {
  return [typed([unit.name, holder].filter(Boolean).join(" · ")), EQUIP_KIND_MAP[unit.kind ?? ""]];
}

function cost(units: readonly EquipmentUnit[]): number {
  return sum(units.map((unit) => asNumber(unit.cost)));
}

function byStatus(data: InventoryData) {
  // A given total wins even when it is 0, since `??` passes over only null and undefined. The
  // units are counted only for a code the totals lack.
  const count = (code: string) => data.equipTotals?.[code] ?? withStatus(data, code).length;
  const rows = EQUIP_STATUSES.map(({ code, label }): Row => [label, grouped(count(code))]);
  return listBlock("Парк техники", `${data.equipment?.length ?? 0} ед.`, rows);
}

function byKind({ equipment = [] }: InventoryData) {
  const rows = EQUIP_KINDS.map(
    ({ code, label }): Row => [label, equipment.filter((unit) => unit.kind === code).length],
  );
  // Kinds without units are left out here, whereas `byStatus` keeps its zero rows.
  const present = rows.filter(([, count]) => count);
  return present.length ? listBlock("По типам", undefined, present) : emptyBlock("По типам");
}

function issued(data: InventoryData) {
  const units = withStatus(data, "issued");
  if (!units.length) return emptyBlock("На руках", "Вся техника на складе");
  // With 11 units issued, the head says 11, eight rows follow and the foot reads "…ещё 3".
  const rows = units.slice(0, 8).map((unit) => unitRow(unit, unit.holder_name));
  return listBlock("На руках", units.length, rows, units.length > 8 ? `…ещё ${units.length - 8}` : "");
}

function repair(data: InventoryData) {
  const inRepair = withStatus(data, "repair");
  const writtenOff = withStatus(data, "written_off");
  if (!inRepair.length && !writtenOff.length) return emptyBlock("Ремонт и списание", "Всё исправно");
  // The head counts repairs alone. With 7 in repair and 2 written off it shows 7, then the rows 7
  // and 2, then the first five units in repair.
  return listBlock("Ремонт и списание", inRepair.length, [
    ["В ремонте", inRepair.length],
    ["Списано", writtenOff.length],
    ...inRepair.slice(0, 5).map((unit) => unitRow(unit)),
  ]);
}

function runningLow({ inventory }: InventoryData) {
  // Undefined means not read yet and gets no reassuring text; a list that was read but is empty
  // says "Нет расходников".
  if (!inventory) return emptyBlock("Мало рабочих");
  const low = inventory.filter(lowStock);
  if (!low.length) return emptyBlock("Мало рабочих", inventory.length ? "Запасы в норме" : "Нет расходников");
  const row = ({ name = "", category = "", qty }: StockItem): Row => [
    html`${typed(name)} · <span>${INV_CATEGORY_MAP[category] ?? category}</span>`,
    `${asNumber(qty)} шт`,
  ];
  // The head keeps the full number although at most eight rows are listed.
  return listBlock("Мало рабочих", low.length, low.slice(0, 8).map(row));
}

function value(data: InventoryData) {
  const active = (data.equipment ?? []).filter((unit) => unit.status !== "written_off");
  // Units without a cost stay out of the average. Costs of 100, 300 and none give "2/3" and an
  // average of 400 over 2, not over 3.
  const priced = active.filter((unit) => asNumber(unit.cost) > 0).length;
  return listBlock("Стоимость парка", money(cost(active)), [
    ["Единиц с ценой", `${priced}/${active.length}`],
    ["Средняя цена", money(ratio(cost(active), priced))],
    ["В ремонте (заморожено)", money(cost(withStatus(data, "repair")))],
  ]);
}

/** Until the units are read, "all in order" would be a guess. */
function ofUnits(title: string, render: (data: InventoryData) => Html): Omit<RailBlock<InventoryData>, "key"> {
  // An empty array is truthy and counts as read, so `render` then runs and reports on no units.
  return { title, render: (data) => (data.equipment ? render(data) : emptyBlock(title)) };
}

export const INVENTORY_BLOCKS: readonly RailBlock<InventoryData>[] = [
  { key: "status", ...ofUnits("Парк по статусам", byStatus) },
  { key: "kinds", ...ofUnits("По типам", byKind) },
  { key: "issued", ...ofUnits("На руках", issued) },
  { key: "repair", ...ofUnits("Ремонт / списание", repair) },
  { key: "low", title: "Низкий остаток", render: runningLow },
  { key: "value", ...ofUnits("Стоимость парка", value) },
];

export function registerInventoryRail(getData: () => InventoryData): void {
  registerRail("inventory", "Блоки склада", INVENTORY_BLOCKS, getData);
}
