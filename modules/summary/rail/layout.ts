/** Which blocks of the rail a person sees, and in what order. */
import { asRecord } from "../../../lib/parse";
import { readStoredJson, writeStoredJson } from "../../../lib/storage";
import { ALL_SUMMARY_KPIS, SUMMARY_KPIS } from "./tiles";
import { SUMMARY_WIDE_BLOCKS } from "./wide-blocks";

const VISIBILITY_KEY = "tk:sumblockvis";
const ORDER_KEY = "tk:blocks:summary-rail";

const SUMMARY_EL_BLOCKS = [
  { key: "obzvon", label: "Обзвон → касса", description: "Сколько зарегистрировано и пробито" },
  { key: "target", label: "План на месяц / цель", description: "Цель месяца, факт, прогноз" },
];

export const SUMMARY_BLOCK_REGISTRY = [...ALL_SUMMARY_KPIS, ...SUMMARY_WIDE_BLOCKS, ...SUMMARY_EL_BLOCKS];

const SUMMARY_BLOCK_KEYS = SUMMARY_BLOCK_REGISTRY.map(({ key }) => key);
const SUMMARY_DEFAULT_VISIBLE = [...SUMMARY_KPIS, ...SUMMARY_EL_BLOCKS].map(({ key }) => key);
const DEFAULT_HIDDEN = SUMMARY_BLOCK_KEYS.filter((key) => !SUMMARY_DEFAULT_VISIBLE.includes(key));

function knownKeys(list: unknown): string[] | undefined {
  return Array.isArray(list) ? list.filter((key) => SUMMARY_BLOCK_KEYS.includes(key)) : undefined;
}

export function createLayout() {
  const stored = asRecord(readStoredJson(VISIBILITY_KEY));
  // The record names only what is hidden, so a block added later shows for everybody who has one.
  let visibility = { hidden: knownKeys(stored.hidden) ?? DEFAULT_HIDDEN, order: knownKeys(stored.order) ?? [] };
  const storedOrder = readStoredJson(ORDER_KEY);
  let order: readonly unknown[] = Array.isArray(storedOrder) ? storedOrder : [];

  function keep(next: typeof visibility): void {
    visibility = next;
    writeStoredJson(VISIBILITY_KEY, next);
  }

  return {
    isVisible: (key: string) => !visibility.hidden.includes(key),
    show(key: string, isShown: boolean): void {
      const others = visibility.hidden.filter((hidden) => hidden !== key);
      keep({ ...visibility, hidden: isShown ? others : [...others, key] });
    },
    /** The dragged order stays. */
    reset: () => keep({ hidden: DEFAULT_HIDDEN, order: [] }),
    /** Blocks that the order does not name come first, as they were given. */
    arrange: <Block extends { key: string }>(blocks: readonly Block[]) =>
      [...blocks].sort((one, other) => order.indexOf(one.key) - order.indexOf(other.key)),
    saveOrder(keys: string[]): void {
      order = keys;
      writeStoredJson(ORDER_KEY, keys);
    },
  };
}

export type Layout = ReturnType<typeof createLayout>;
