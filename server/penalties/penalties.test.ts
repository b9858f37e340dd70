import { expect, test } from "vitest";
import type { UnclosedPenaltyJournal } from "../../contracts/approvals";
import { TEST_DATE } from "../in-process";
import { openCity } from "../summary/summary.fixture";
import { penaltiesOf } from "./records";

const JOURNAL = "/api/system/unclosed-penalties";
const CANCEL = "/api/system/unclosed-penalty-cancel";

function withActiveCase() {
  const opened = openCity("aksai");
  const penalty = penaltiesOf(opened.city).findLast(({ cancelled }) => !cancelled);
  if (!penalty) throw new Error("The seed has no active penalty");
  return { ...opened, penalty };
}

test("a cancelled penalty stays on its own day and lowers the running day's transfer once", async () => {
  const { owner, day, penalty } = withActiveCase();
  const transfers = async () => [(await day(penalty.effectiveDate))?.transfer, (await day(TEST_DATE))?.transfer];
  const [then, today = 0] = await transfers();
  expect((await day(penalty.effectiveDate))?.penalty).toBe(penalty.amount);

  const cancel = async (reason: string, clientKey: string) =>
    (await owner.post(CANCEL, { id: penalty.id, reason, clientKey })).status;
  expect(await cancel(" да ", "short-reason")).toBe(422);
  expect(await cancel("Не было связи", "first-intent")).toBe(200);
  expect(await cancel("Не было связи", "first-intent")).toBe(200);
  expect(await cancel("Ещё раз", "second-intent")).toBe(409);
  expect(await transfers()).toEqual([then, today - penalty.amount]);

  const { ledger } = (await owner.get<UnclosedPenaltyJournal>(`${JOURNAL}?city=aksai&status=cancelled`)).body;
  expect(ledger.find(({ id }) => id === penalty.id)).toMatchObject({
    currency: "KZT",
    canCancel: false,
    reversalDate: TEST_DATE,
    cancelReason: "Не было связи",
  });
});

test.each([
  ["observer", {}, 200],
  ["regional2", {}, 403],
  ["regional2", { can_approve: true }, 403],
])("%s with %j reads with %i and cancels nothing", async (login, rights, reads) => {
  const { server, penalty } = withActiveCase();
  Object.assign(server.account(login).rights, rights);
  const api = server.api(login);
  expect((await api.get(JOURNAL)).status).toBe(reads);
  expect((await api.post(CANCEL, { id: penalty.id, reason: "Не было связи" })).status).toBe(403);
});
