import type { OfflineTask } from "../../../contracts/offline-resources";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecords, asText } from "../../../lib/parse";

type Checklist = NonNullable<OfflineTask["checklist"]>;

/** One item for each line. A line that an item had already keeps that item's tick. */
export function composeChecklist(typed: string, checklist: Checklist): { text: string; done: 0 | 1 }[] {
  const left = [...checklist];
  const lines = typed.split("\n").map((line) => line.trim());
  return lines.filter(Boolean).map((text) => {
    const index = left.findIndex((item) => item.text === text);
    const [known] = index < 0 ? [] : left.splice(index, 1);
    return { text, done: known?.done ? 1 : 0 };
  });
}

/** Whether an edit makes another list of it. A tick names its item by place, and would mark another one then. */
export function changesList(edited: unknown, checklist: Checklist): boolean {
  if (!Array.isArray(edited)) return false;
  const texts = (items: readonly { text?: unknown }[]) => items.map(({ text }) => asText(text));
  return !isCanonicallyEqual(texts(asRecords(edited)), texts(checklist));
}
