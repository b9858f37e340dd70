/*
 * Serves a month as a download: one city's summary as CSV or XLSX for management, or the whole
 * network's backup for an owner.
 */
import { readMonth } from "../ground/fields";
import { fileResponse } from "../ground/files";
import { isManagement, namedCity, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { csvResponse, type Sheet, workbookResponse } from "../ground/sheets";
import { monthBackup } from "./backup";
import { askedMonth } from "./month";
import { summarySheet } from "./sheet";

/**
 * Both formats get the same sheet and the same name without an extension, such as
 * summary_primorsk_2026-07, so they can differ only in how `respond` writes them.
 */
function summaryExport(extension: string, respond: (name: string, sheet: Sheet) => Response | Promise<Response>) {
  return read(`GET /api/export/summary.${extension}`, {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }) {
      const month = askedMonth(city, input.month);
      return respond(`summary_${city.code}_${month}`, summarySheet(city, month));
    },
  });
}

export const exportRoutes = [
  summaryExport("csv", csvResponse),
  summaryExport("xlsx", workbookResponse),
  read("GET /api/export/backup/download", {
    // Being management is not enough here, since the backup covers every city's records.
    who: (account) => isManagement(account) && account.rights.is_owner === true,
    find: noCity,
    async reply({ world, input }) {
      const month = readMonth(input.month);
      const content = await monthBackup(world, month);
      return fileResponse({ name: `tarkel_${month}.json.gz`, type: "application/gzip", content });
    },
  }),
];
