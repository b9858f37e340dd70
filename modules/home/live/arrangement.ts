// Which of the live board's blocks a person sees, and in what order.
import { asRecord } from "../../../lib/parse";
import { inStoredOrder } from "../../../lib/screen/block-manager";

/**
 * `as const` keeps the exact keys, from which `BlockKey` is made. `sec` ties a block to its row;
 * "solo" is no `Row`, so that block can be hidden but has no stored order.
 */
export const HOME_BLOCKS = [
  { key: "kpi.total", sec: "kpi", title: "Сумма сегодня" },
  { key: "kpi.plan", sec: "kpi", title: "План" },
  { key: "kpi.percent", sec: "kpi", title: "Процент" },
  { key: "kpi.exits", sec: "kpi", title: "Выходов" },
  { key: "kpi.avg", sec: "kpi", title: "Средний чек" },
  { key: "kpi.per", sec: "kpi", title: "На 1 человека" },
  { key: "ops.forecast", sec: "ops", title: "Прогноз сети" },
  { key: "ops.tempo", sec: "ops", title: "Темп чеков" },
  { key: "ops.economy", sec: "ops", title: "Экономика сети" },
  { key: "ops.lag", sec: "ops", title: "Лаг анализа" },
  { key: "ops.risk", sec: "ops", title: "Города в риске" },
  { key: "ops.anti", sec: "ops", title: "Антирейтинг КПД" },
  { key: "ops.best", sec: "ops", title: "Лучший на 1 человека" },
  { key: "health", sec: "solo", title: "Состояние источников" },
] as const;

export type BlockKey = (typeof HOME_BLOCKS)[number]["key"];
export type Row = "kpi" | "ops";

export interface HomeBlocksPrefs {
  hidden: string[];
  /** With the hidden blocks. */
  order: Record<Row, string[]>;
}

/**
 * Takes whatever was stored: a value that is not a list becomes an empty one, entries become
 * strings, and a repeated key keeps its first place. `["a", "a", 1]` gives `["a", "1"]`.
 */
export function parseBlocksPrefs(stored: unknown): HomeBlocksPrefs {
  const keys = (list: unknown) => (Array.isArray(list) ? [...new Set(list.map(String))] : []);
  const { hidden, order } = asRecord(stored);
  return { hidden: keys(hidden), order: { kpi: keys(asRecord(order).kpi), ops: keys(asRecord(order).ops) } };
}

export function arrangeHomeTiles<Tile extends { key: string }>(
  prefs: HomeBlocksPrefs,
  row: Row,
  tiles: readonly Tile[],
): Tile[] {
  return inStoredOrder(tiles, prefs.order[row]).filter(({ key }) => !prefs.hidden.includes(key));
}

/** A hidden block keeps its place, and comes back there. */
export function withRowOrder(prefs: HomeBlocksPrefs, row: Row, visible: readonly string[]): HomeBlocksPrefs {
  // The row's full order before the drag, hidden blocks included; `visible` alone could not tell
  // where those stood.
  const before = inStoredOrder(
    HOME_BLOCKS.filter(({ sec }) => sec === row),
    prefs.order[row],
  );
  const moved = [...visible];
  // Places of visible blocks are refilled in the dragged order, and the others keep their key.
  // With a, b, c, d before, b hidden and d, a, c dragged, the result is d, b, a, c.
  const order = before.map(({ key }) => (visible.includes(key) && moved.shift()) || key);
  return { ...prefs, order: { ...prefs.order, [row]: order } };
}
