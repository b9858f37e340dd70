import type { AnalysisCell } from "../../../contracts/analysis";
import type { Reply } from "../../../contracts/reply";
import { asRecord, asRecords, asText } from "../../parse";
import { currencySign } from "../money-field";
import { columnOf, hoursIn, isEntry, nameColumn, numberIn, rateIn } from "./columns";

/** A month of a city by points or by people: one row for each, the highest takings first. */
export interface Ranking {
  month: string;
  /** The server's own words, but in the city's currency. */
  headers: readonly string[];
  rows: readonly RankingRow[];
}

export type RankingRow = readonly AnalysisCell[];

/** Throws unless the reply is about the city and month that were asked for. A copy from the device names neither. */
export function parseRanking(
  reply: Reply,
  asked: { city: string; month: string; currency: string },
  failure: string,
): Ranking {
  const { code: city = asked.city, currencyCode } = asRecord(reply.city);
  const month = reply.month ?? asked.month;
  if (city !== asked.city || month !== asked.month || !Array.isArray(reply.rows)) throw new Error(failure);
  const sign = currencySign(asText(currencyCode) || asked.currency);
  const headers = Array.isArray(reply.headers) ? reply.headers.map((text) => asText(text).replace("₽", sign)) : [];
  const nameAt = nameColumn(headers);
  const rows = asRecords(reply.rows)
    .map(({ cells }) => (Array.isArray(cells) ? cells : []))
    .map((cells) => cells.map((cell) => (typeof cell === "number" || typeof cell === "string" ? cell : null)))
    .filter((cells) => isEntry(cells, nameAt));
  return { month: asked.month, headers, rows };
}

export interface RankingItem {
  name: string;
  exits: number;
  takings: number;
  pay: number;
  /** Only the counted time, like the rates. */
  hours: number;
  perHour: number | null;
  perExit: number | null;
  /** "h:mm", as the server writes it; empty without counted time. */
  averageTime: string;
  row: RankingRow;
}

/** The columns by their words: months that are kept from before have others, in another order. */
export function itemsOf({ headers, rows }: Pick<Ranking, "headers" | "rows">): RankingItem[] {
  const at = {
    name: nameColumn(headers),
    exits: columnOf(headers, /выход/i),
    takings: columnOf(headers, /общий сбор/i, /сбор всего/i),
    pay: columnOf(headers, /зп общая/i, /зп/i),
    hours: columnOf(headers, /время работы общее/i, /время общее/i, /время/i),
    perHour: columnOf(headers, /сбор ?\/ ?ч/i),
    perExit: columnOf(headers, /средний сбор/i, /средн/i),
    averageTime: columnOf(headers, /среднее время/i, /ср\. время/i, /ср время/i),
  };
  return rows.map((row) => {
    const [takings, hours] = [numberIn(row[at.takings]), hoursIn(row[at.hours])];
    // Without the column, all takings stand against the counted time.
    const ownRate = hours > 0 ? takings / hours : null;
    return {
      name: asText(row[at.name]).trim(),
      exits: numberIn(row[at.exits]),
      takings,
      pay: numberIn(row[at.pay]),
      hours,
      perHour: at.perHour < 0 ? ownRate : rateIn(row[at.perHour]),
      perExit: rateIn(row[at.perExit]),
      averageTime: asText(row[at.averageTime]),
      row,
    };
  });
}
