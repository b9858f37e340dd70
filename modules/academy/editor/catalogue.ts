// The one read that every view and form of the editor is drawn from.
import type { AcademyCatalogue } from "../../../contracts/academy";
import type { Reply } from "../../../contracts/reply";
import { asRecord } from "../../../lib/parse";
import { type ContentKind, parentOf, type Values } from "./forms";

export const CATALOGUE = "/api/academy/admin/content";

export function parseCatalogue(reply: Reply): AcademyCatalogue {
  const lists = [reply.modules, reply.lessons, reply.tests, reply.questions];
  if (!lists.every(Array.isArray)) throw new Error("Не удалось загрузить каталог");
  return reply as unknown as AcademyCatalogue;
}

const LISTS = { module: "modules", lesson: "lessons", test: "tests", question: "questions" } as const;

export function rowOf(catalogue: AcademyCatalogue, kind: ContentKind, id: string): Values | undefined {
  const row = id ? [...catalogue[LISTS[kind]]].find((each) => each.id === id) : undefined;
  return row && asRecord(row);
}

/** For a new record, which stands last. */
export function nextOrder(catalogue: AcademyCatalogue | undefined, kind: ContentKind, parentId: string): number {
  const rows: readonly { ord: number }[] = catalogue?.[LISTS[kind]] ?? [];
  const siblings = rows.filter((row) => parentOf(kind, asRecord(row)) === parentId);
  return Math.max(-1, ...siblings.map(({ ord }) => ord)) + 1;
}

/** With an edit of one row that still waits on the device: the next one goes on from it, or it would undo that. */
export function withEdit(catalogue: AcademyCatalogue, kind: ContentKind, edit: Values): AcademyCatalogue {
  const rows = [...catalogue[LISTS[kind]]].map((row) => (row.id === edit.id ? { ...row, ...edit } : row));
  return { ...catalogue, [LISTS[kind]]: rows };
}
