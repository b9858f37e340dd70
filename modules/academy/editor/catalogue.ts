// The one read that every view and form of the editor is drawn from.
import type { AcademyCatalogue } from "../../../contracts/academy";
import type { Reply } from "../../../contracts/reply";
import { asRecord } from "../../../lib/parse";
import type { ContentKind, Values } from "./forms";

export const CATALOGUE = "/api/academy/admin/content";

export function parseCatalogue(reply: Reply): AcademyCatalogue {
  const lists = [reply.modules, reply.lessons, reply.tests, reply.questions];
  if (!lists.every(Array.isArray)) throw new Error("Не удалось загрузить каталог");
  return reply as unknown as AcademyCatalogue;
}

function rowsOf({ modules, lessons, tests, questions }: AcademyCatalogue, kind: ContentKind) {
  return { module: modules, lesson: lessons, test: tests, question: questions }[kind];
}

export function rowOf(catalogue: AcademyCatalogue, kind: ContentKind, id: string): Values | undefined {
  const row = id ? [...rowsOf(catalogue, kind)].find((each) => each.id === id) : undefined;
  return row && asRecord(row);
}
