import { isManagement, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { systemHealth } from "./health";

export const routes = [
  read("GET /api/system/health", {
    who: (account) => isManagement(account) && account.rights.can_manage_users === true,
    find: noCity,
    reply: systemHealth,
  }),
];
