/*
 * Binds the home section's addresses to the functions that answer them, and exports its routes and
 * its due work as two lists. A `read` entry names who may ask, how the city is found and what
 * builds the reply. Replies for a single city use `namedCity`; those over several use `noCity` and
 * work from the call itself.
 */
import { readWhole } from "../ground/fields";
import { isAdministrator, isApprover, isManagement, namedCity, noCity, type Right } from "../ground/rights";
import { read } from "../ground/route";
import { checkSilence } from "./check-silence";
import { dashboardReply } from "./dashboard";
import { insightsReply } from "./insights";
import { liveBoardReply } from "./live-board";
import { myDayReply } from "./my-day";
import { opsSettingsRoutes } from "./ops-settings-routes";
import { cashPaceReply } from "./pace";
import { remindersReply } from "./reminders";

/**
 * Management alone is not enough here: it also takes `can_view_all`, set to exactly true.
 */
const seesLiveBoard: Right = (account) =>
  isAdministrator(account) || (isManagement(account) && account.rights.can_view_all === true);
const seesAnalytics: Right = (account) => isApprover(account) || seesLiveBoard(account);

export const dueWork = [checkSilence];

export const routes = [
  read("GET /api/dashboard", { who: isManagement, find: noCity, reply: dashboardReply }),
  read("GET /api/my-day", { who: isManagement, find: noCity, reply: myDayReply }),
  read("GET /api/dashboard/cash-pace", { who: isManagement, find: noCity, reply: cashPaceReply }),
  ...opsSettingsRoutes,
  // The one reply without `ok`.
  read("GET /api/live-board", {
    who: seesLiveBoard,
    find: noCity,
    // Built as a Response by hand in order to carry the header that forbids storing it.
    reply: (call) => Response.json(liveBoardReply(call), { headers: { "Cache-Control": "no-store" } }),
  }),
  read("GET /api/insights", { who: seesAnalytics, find: namedCity, reply: (_call, { city }) => insightsReply(city) }),
  read("GET /api/hr/reminders", {
    who: seesAnalytics,
    find: namedCity,
    // Without `days` the reply looks 30 days ahead.
    reply: ({ input }, { city }) => remindersReply(city, readWhole(input.days ?? 30, "Дней", 0, 366)),
  }),
];
