import { isManagement, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { feedReply } from "./feed";

export const routes = [read("GET /api/audit", { who: isManagement, find: noCity, reply: feedReply })];
