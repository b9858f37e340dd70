/*
 * Starts an in-process server and hands a test the calls it needs for one city and day, sent under
 * the given login.
 */
import type { DayChecksReply, WorkDayReply, WorkShiftSaveReply } from "../../contracts/workday-api";
import { startInProcess, TEST_DATE } from "../in-process";
import type { TestServerOptions } from "../testing/test-server";

export function openWorkday(
  { city = "severogorsk", date = TEST_DATE, login = "manager" } = {},
  options?: TestServerOptions,
) {
  const server = startInProcess(options);
  const api = server.api(login);
  const query = `city=${city}&date=${date}`;
  const read = async () => (await api.get<WorkDayReply>(`/api/work-day?${query}`)).body;
  return {
    server,
    api,
    query,
    read,
    checks: async () => (await api.get<DayChecksReply>(`/api/checks?${query}`)).body,
    /** A write that names this city and date. */
    post: (path: string, body: object = {}) => api.post(path, { city, date, ...body }),
    // The body is spread last, so a test can name another city or date than the fixture's.
    save: (body: object) => api.post<WorkShiftSaveReply>("/api/work-day/shift", { city, date, ...body }),
    // Reads the day anew, so the shift is as the server has it now; a wrong name fails here and
    // not in a later assertion.
    async shiftOf(name: string) {
      const shift = (await read()).shifts.find(({ employee_name }) => employee_name === name);
      if (!shift) throw new Error(`no shift of ${name}`);
      return shift;
    },
  };
}
