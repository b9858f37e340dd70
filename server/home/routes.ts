import { isManagement, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { dashboardReply } from "./dashboard";
import { myDayReply } from "./my-day";

export const routes = [
  read("GET /api/dashboard", { who: isManagement, find: noCity, reply: dashboardReply }),
  read("GET /api/my-day", { who: isManagement, find: noCity, reply: myDayReply }),
];
