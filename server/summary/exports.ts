import { readMonth } from "../ground/fields";
import { fileResponse } from "../ground/files";
import { isManagement, namedCity, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { monthBackup } from "./backup";
import { summaryCsv } from "./csv";
import { askedMonth } from "./month";

export const exportRoutes = [
  read("GET /api/export/summary.csv", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }) {
      const month = askedMonth(city, input.month);
      const content = new TextEncoder().encode(summaryCsv(city, month));
      return fileResponse({ name: `summary_${city.code}_${month}.csv`, type: "text/csv; charset=utf-8", content });
    },
  }),
  read("GET /api/export/backup", {
    who: (account) => isManagement(account) && account.rights.is_owner === true,
    find: noCity,
    async reply({ world, input }) {
      const month = readMonth(input.month);
      const content = await monthBackup(world, month);
      return fileResponse({ name: `tarkel_${month}.json.gz`, type: "application/gzip", content });
    },
  }),
];
