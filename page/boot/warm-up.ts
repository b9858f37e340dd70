// The browser reads its Russian tables at their first use, which takes a slow device a tenth of a second. While the
// scripts are on their way it has nothing else to do.
import { cityWallClock } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { DEFAULT_CITY } from "../../lib/settings";

const tables = [
  () => cityWallClock(DEFAULT_CITY.timezone),
  () => formatAmount(0, "RUB", "ru-RU"),
  () => "a".localeCompare("b", "ru"),
];

/** One by one: between them an answer of the server can send the next request off. */
function readNext(): void {
  tables.shift()?.();
  if (tables.length) setTimeout(readNext);
}

setTimeout(readNext);
