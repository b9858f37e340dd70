// The browser reads its Russian tables at their first use, which takes a slow device a tenth of a second. On a first visit
// it has nothing else to do while the scripts are on their way. Later they are at hand, and the first frame needs no table.
import { formatShortDate } from "../../lib/domain/dates";

const tables = [
  () => formatShortDate("2024-01-01"),
  () => (0).toLocaleString("ru-RU"),
  () => "a".localeCompare("b", "ru"),
];

/** One by one: between them an answer of the server can send the next request off. */
function readNext(): void {
  tables.shift()?.();
  if (tables.length) setTimeout(readNext);
}

if (!navigator.serviceWorker?.controller) setTimeout(readNext);
