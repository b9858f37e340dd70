import type { Reply } from "../../contracts/reply";
import { asRecord, asText } from "../parse";

/** The server's reason, whichever field it stands in. For a candidate on file it may be no more than their record. */
export function hiringApiErrorMessage({ error, message, detail, reason, duplicate, existing }: Reply): string {
  const said = [error, message, detail, reason].map((text) => asText(text).trim()).find(Boolean);
  if (said || duplicate !== true) return said ?? "";
  const { name, entity } = asRecord(existing);
  const who = asText(name).trim() || "этот кандидат";
  return entity === "lead" ? `${who}: уже есть в лидах` : `${who}: уже записан на собеседование`;
}
