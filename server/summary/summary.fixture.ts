/*
 * Opens one city on a fresh in-process server and hands back what a summary test needs to read and
 * change it. The reads go through the owner's API client and take July 2026 unless another month
 * is named.
 */
import type { SummaryMonthPayload } from "../../contracts/summary";
import type { Expense } from "../expenses/records";
import { cityByCode } from "../ground/rights";
import { startInProcess } from "../in-process";
import type { TestServerOptions } from "../testing/test-server";

export const MONTH = "2026-07";

export function openCity(code = "severogorsk", options?: TestServerOptions) {
  const server = startInProcess(options);
  const owner = server.api("owner");
  const query = (month = MONTH) => `city=${code}&month=${month}`;
  const summary = async (month = MONTH) => (await owner.get<SummaryMonthPayload>(`/api/summary?${query(month)}`)).body;
  return {
    server,
    owner,
    city: cityByCode(server.world, code),
    query,
    summary,
    // The month to read is cut from the date itself, so "2026-06-30" asks for "2026-06". A date
    // without a row gives undefined.
    day: async (date: string) => (await summary(date.slice(0, 7))).days.find((day) => day.date === date),
    /** The owner's write, in this city. */
    post: (path: string, body: object) => owner.post(path, { city: code, ...body }),
  };
}

/**
 * `more` is spread last, so it can replace any default, the approval included.
 */
export function expense(date: string, amount: number, more: Partial<Expense> = {}): Expense {
  const texts = { createdBy: "", category: "", comment: "", hiringSourceCode: "", hiringCampaign: "" };
  return { id: "1", kind: "expense", date, amount, approval: "approved", files: [], createdAt: 0, ...texts, ...more };
}
