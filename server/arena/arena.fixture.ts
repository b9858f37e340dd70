/*
 * Starts an in-process server and wraps it in short calls for tests of duels. All helpers of one
 * arena share that server, its clock and its checks, so the order of calls in a test is the order
 * of events. Unless told otherwise they act as the manager, in the home city, on the test day.
 */
import type { ArenaNetworkReply, DuelCommandReply } from "../../contracts/arena";
import type { Reply } from "../../contracts/reply";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { peopleOn } from "../pay/people";
import type { TestServerOptions } from "../testing/test-server";

export const HOME = "severogorsk";
/** Free at the start, with takings of 11400, 7850, 4600, 2750 and 1900. */
export const [ANNA, TIMUR, MARYA, GLEB, SOFYA] = ["101", "102", "103", "104", "105"] as const;

type Answer = DuelCommandReply & Reply;

export function openArena(options?: TestServerOptions) {
  const server = startInProcess(options);
  const post = (login: string, path: string, body: object = {}) => server.api(login).post<Answer>(path, body);
  // Gives the body alone, so a test that cares about a refusal needs the status that `post` keeps.
  const get = async <Body>(login: string, path: string) => (await server.api(login).get<Body>(path)).body;
  const network = (login = "manager", city = HOME) =>
    get<ArenaNetworkReply>(login, `/api/work-day/duels?scope=network&date=${TEST_DATE}&city=${city}`);
  // The body is spread last, so a test can put another city or date in place of the defaults.
  const create = (body: object, login = "manager") =>
    post(login, "/api/work-day/duels", { city: HOME, date: TEST_DATE, ...body });

  return {
    server,
    post,
    get,
    network,
    create,
    city: (code = HOME) => cityByCode(server.world, code),
    /** Answers the new duel's id. */
    pair: async (participantAId: string, participantBId: string, terms: object = { stakeAmount: 500 }) =>
      (await create({ participantAId, participantBId, ...terms })).body.id,
    act: (id: string, action: string, more: object = {}, login = "manager") =>
      post(login, `/api/work-day/duels/${id}/action`, { action, ...more }),
    photoDuel: async (id: string, login?: string, city?: string) =>
      (await network(login, city)).photo.find((duel) => duel.id === id),
    cityDuel: async (id: string, login?: string, city?: string) =>
      (await network(login, city)).city.find((duel) => duel.id === id),
    check: (employee: string, amount: number, city = HOME) => server.switches.deliverCheck({ employee, amount, city }),
    // Counts from the server's present time, so waits add up: 45 and then 30 minutes end 75
    // minutes after the start.
    wait: (minutes: number) => server.switches.setClock(server.world.now() + minutes * 60_000),
    closeDay: (city = HOME) => post("owner", "/api/work-day/commit", { city, date: TEST_DATE, status: "closed" }),
    /** What duels have added to today's payouts, by employee. */
    moved(code = HOME) {
      // Rows with no adjustment drop out, so an empty object means that no money has moved; a lost
      // stake of 700 stands as -700.
      const rows = peopleOn(cityByCode(server.world, code), TEST_DATE).filter((row) => row.duelAdjustment);
      return Object.fromEntries(rows.map(({ employeeId, duelAdjustment }) => [employeeId, duelAdjustment]));
    },
  };
}
