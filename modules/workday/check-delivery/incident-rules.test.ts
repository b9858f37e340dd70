/*
 * Pins down the rules that decide what a person may approve, open or believe about a bot check.
 * One valid event, offer and proof are built at the top, and the tables spoil them one field at a
 * time, so that each refusal has a single cause. The recording cases run the offer through
 * parseTodayPreview first and give its result to provenRecord, as the dialog does.
 */
import { expect, test } from "vitest";
import { checkIncidentGroup, parseDeliveryItem, parseGuardEvent } from "../../../lib/domain/check-delivery";
import {
  checkDeliveryTime,
  checkGuardGroupCandidates,
  parseTodayPreview,
  provenRecord,
  sourceMessageLink,
} from "./incident-rules";

const ITEM = parseDeliveryItem({ id: 4, city: "primorsk" });
/**
 * The offer and the proof both spread this, so they agree until a case changes one of them.
 */
const CHECK = { city: "primorsk", employeeId: 9, amountMinor: 90_050 };
const OFFER = {
  ...CHECK,
  eventId: 4,
  canCommit: true,
  employee: "Денис",
  targetBusinessDate: "2026-07-16",
  revision: 0,
};
const PROOF = { ...CHECK, checkId: 31, businessDate: "2026-07-16" };

test.each([
  [{ status: "retry" }, "waiting"],
  [{ status: "retry", checkId: 5 }, "recorded"],
  [{ status: "dedup" }, "recorded"],
  [{ status: "never heard of" }, "attention"],
])("a delivery event %o is %s", (item, group) => {
  expect(checkIncidentGroup(parseDeliveryItem(item))).toBe(group);
});

test("one press approves at most five waiting checks of the very same sender", () => {
  const sender = { kind: "vk_id", value: "7" };
  const waiting = { identity: { kind: "vk_id", value: 7 }, canAct: true, availableActions: ["approve"] };
  // These three stand first on purpose: if the limit were applied before the filters, they would
  // use up places among the five. The sixth matching event, "f", is the one cut off.
  const others = [{ canonicalCheckId: 1 }, { canAct: false }, { identity: { kind: "telegram_id", value: "7" } }];
  const events = [...others, ...[..."abcdef"].map((eventKey) => ({ eventKey }))].map((event) =>
    parseGuardEvent({ ...waiting, ...event }),
  );
  expect(checkGuardGroupCandidates(events, sender).map(({ eventKey }) => eventKey)).toEqual([..."abcde"]);
});

// A stamp without a zone is read as UTC, so 21:30 becomes 00:30 of the next day in Moscow. An
// unknown zone falls back to ISO time in UTC, and an unreadable stamp is shown as it came.
test.each([
  ["2026-07-16 21:30:00", "Europe/Moscow", "17.07.2026, 00:30:00 GMT+3"],
  ["2026-07-16T21:30:00+03:00", "Nowhere/Land", "2026-07-16T18:30:00.000Z (UTC)"],
  ["вчера", "Europe/Moscow", "вчера"],
  ["", "Europe/Moscow", "Не передано"],
])("the source time «%s» in %s", (stamp, zone, text) => {
  expect(checkDeliveryTime(stamp, zone)).toBe(text);
});

// The prefix -100 is cut from the chat, leaving 555. In -1000555 the rest would begin with a zero,
// which the pattern refuses.
test.each([
  [{}, "https://t.me/c/555/41"],
  [{ chatId: "-1000555" }, ""],
  [{ chatId: "555" }, ""],
  [{ messageId: "41/../x" }, ""],
  [{ source: "vk" }, ""],
])("the link to the message of %o", (changes, link) => {
  expect(sourceMessageLink(parseDeliveryItem({ source: "tg", chatId: -100555, messageId: 41, ...changes }))).toBe(link);
});

// The offer must name event 4, as ITEM does, and canCommit must be exactly true: the text "yes"
// counts as a refusal.
test.each([
  [{ eventId: 5 }, "другому событию"],
  [{ canCommit: "yes", blockedReason: "День закрыт" }, "День закрыт"],
  [{ amountMinor: 900.5 }, "неполный"],
  [{ revision: undefined }, "неполный"],
])("an offer with %o is not put before the person", (changes, why) => {
  expect(() => parseTodayPreview({ preview: { ...OFFER, ...changes } }, ITEM)).toThrow(why);
});

// The last two cases differ in dedup alone. A date other than the offered 2026-07-16 is believed
// when the check was already recorded, because it then keeps its earlier day.
test.each<[object, object, boolean]>([
  [{}, {}, true],
  [{ committed: 1 }, {}, false],
  [{}, { checkId: 32 }, false],
  [{}, { amountMinor: 90_000 }, false],
  [{}, { employeeId: 10 }, false],
  [{}, { city: "aksai" }, false],
  [{ businessDate: "2026-07-15" }, { businessDate: "2026-07-15" }, false],
  [{ businessDate: "2026-07-15", dedup: true }, { businessDate: "2026-07-15" }, true],
])("a recording answered %o with a proof of %o is believed: %s", (reply, proof, believed) => {
  // The reply has the check's id as text and the proof has it as a number; both are compared as
  // text.
  const answer = { committed: true, checkId: "31", businessDate: "2026-07-16", ...reply };
  const verify = () =>
    provenRecord({ ...answer, durableProof: { ...PROOF, ...proof } }, parseTodayPreview({ preview: OFFER }, ITEM));
  if (believed) expect(verify().checkId).toBe("31");
  else expect(verify).toThrow("Сервер не подтвердил запись");
});
