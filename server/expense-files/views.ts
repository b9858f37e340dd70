/*
 * Turns a stored file into what clients see of it, with the content replaced by its length.
 */
import type { ExpenseFileRecord } from "../../contracts/expense-files";
import type { StoredFile } from "../ground/files";

export function fileRecord({ id, name, type, content }: StoredFile): ExpenseFileRecord {
  return { id, name, mime: type, size: content.length };
}
