import type { Html } from "../../../contracts/html";
import { html, typed } from "../../dom/html";
import { asText } from "../../parse";
import { type LedgerColumn, ledgerHtml } from "../look/ledger";
import { cellText, nameColumn, numberIn } from "./columns";
import type { Ranking, RankingRow } from "./sheet";
import "./table.css";

/** Where the rows are sorted by a click on a header: `data-sort-column` carries the column's number. */
export interface Sort {
  column: number;
  direction: 1 | -1;
}

/** Upwards, downwards, and back to the sheet's own order. */
export function nextSort(sort: Sort | undefined, column: number): Sort | undefined {
  if (sort?.column !== column) return { column, direction: 1 };
  return sort.direction === 1 ? { column, direction: -1 } : undefined;
}

/** One number in the column makes it a column of numbers. Equal rows keep their order. */
export function sortRows(rows: readonly RankingRow[], sort: Sort | undefined): readonly RankingRow[] {
  if (!sort) return rows;
  const { column, direction } = sort;
  const isNumeric = rows.some((row) => typeof row[column] === "number");
  const compare = (one: RankingRow, other: RankingRow) =>
    isNumeric
      ? numberIn(one[column]) - numberIn(other[column])
      : asText(one[column]).localeCompare(asText(other[column]), "ru");
  return [...rows].sort((one, other) => direction * compare(one, other));
}

interface Table extends Pick<Ranking, "headers"> {
  label: string;
  /** As they are to be shown. */
  rows: readonly RankingRow[];
  /** The column editor keeps its choices under this key. */
  editedAs: string;
  /** Null where the headers do not sort. */
  sort: Sort | undefined | null;
}

/** The sheet with the server's own words. Its first column is the place among the shown rows. */
export function rankingTableHtml({ label, headers, rows, editedAs, sort }: Table): Html {
  const nameAt = nameColumn(headers);
  const places = new Map(rows.map((row, index) => [row, index + 1]));
  const columns = headers.map((header, column): LedgerColumn<RankingRow> => {
    const arrow = sort?.column === column ? (sort.direction === 1 ? " ↑" : " ↓") : "";
    const button = html`<button class="ledger-sort" type="button" title="Сортировать" data-sort-column="${column}"><span>${header}</span>${arrow}</button>`;
    return {
      key: String(column),
      label: header,
      head: sort === null || column === 0 ? undefined : button,
      isText: column === nameAt,
      isStrong: column === nameAt,
      cell(row) {
        if (column === 0) return String(places.get(row));
        const text = cellText(row[column]);
        return column === nameAt ? typed(text || "—") : text || "—";
      },
    };
  });
  return ledgerHtml({
    label,
    columns,
    rows,
    row: (row) => ({ key: asText(row[nameAt]) }),
    isMatrix: true,
    editedAs,
  });
}
