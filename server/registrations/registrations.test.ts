/*
 * Checks requests to join through the in-process server: approval, the refusal of a second
 * decision, the reuse of a known card, the return of a dismissed photographer, and who may see or
 * decide. Each test calls `start` for a server of its own and leans on the four seeded requests,
 * "701" to "704", in the first city.
 */
import { expect, test } from "vitest";
import type { NotificationsReply, RegistrationDecisionReply, RegistrationsReply } from "../../contracts/notifications";
import type { ShiftSlot } from "../../contracts/shifts";
import { startInProcess } from "../in-process";
import { slotsOn } from "../shifts/records";
import { registrationsOf } from "./records";

function start() {
  const server = startInProcess();
  const { api, world } = server;
  // A function, so that each use reads the employees as they are at that moment.
  const team = () => world.cities[0]?.employees ?? [];
  const decide = (login: string, id: string, decision = "approve") =>
    api(login).post<RegistrationDecisionReply & { error: string }>(`/api/registrations/${id}/${decision}`);
  const entities = async (login: string) =>
    (await api(login).get<NotificationsReply>("/api/notifications")).body.items.map(({ entityId }) => entityId);
  return { ...server, team, decide, entities };
}

test("an approval makes one employee, and its buttons go for everybody", async () => {
  const { api, team, decide, entities } = start();
  const before = team().length;
  // Without this the last check of the notice would pass even if the notice had never come.
  expect(await entities("admin")).toContain("reg:701");
  const { body } = await decide("manager", "701");
  expect(body).toMatchObject({ ok: true, reused: false, registration: { status: "approved", canDecide: false } });
  expect(team().at(-1)).toMatchObject({
    id: body.registration.employeeId,
    fullName: "Тимофей Ларин",
    status: "active",
  });
  // Another account tries the opposite decision: the first one holds for everybody.
  expect(await decide("admin", "701", "reject")).toMatchObject({ status: 409, body: { error: "Заявка уже одобрена" } });
  expect(team()).toHaveLength(before + 1);
  for (const login of ["admin", "manager"]) expect(await entities(login)).not.toContain("reg:701");
  const list = (await api("admin").get<RegistrationsReply>("/api/registrations")).body;
  // The seed has two pending, one approved and one rejected; approving "701" moves one from the
  // first count to the second.
  expect(list.counts).toEqual({ pending: 1, approved: 2, rejected: 1 });
});

test("a known phone, however it is written, leads to the card that has it", async () => {
  const { team, decide } = start();
  const before = team().length;
  // The seed copies the name and phone of "702" from a card of the team. So the approval must
  // return that card's id, with the same name on it, and the team must not grow.
  const { body } = await decide("manager", "702");
  const card = team().find(({ id }) => id === body.registration.employeeId);
  expect([body.reused, card?.fullName, team().length]).toEqual([true, body.registration.fullName, before]);
});

test("whoever is taken back by an approval is booked as before they were dismissed", async () => {
  const { api, world, team, decide } = start();
  const [home] = world.cities;
  // Read from the store, since the test needs the seeded name and phone to find the card and to
  // dismiss its owner.
  const request = home && registrationsOf(home).find(({ id }) => id === "702");
  const { id, fullName: name } = team().find(({ fullName }) => fullName === request?.fullName) ?? {};
  const cell = { city: home?.code, slot_date: "2026-07-26", slot_time: "17:00" };
  const { slot } = (await api("admin").post<{ slot: ShiftSlot }>("/api/shift-slots", { ...cell, name })).body;
  // Looks the booking up afresh, as the dismissal and the approval both change its status.
  const status = () => home && slotsOn(home, cell.slot_date).find((each) => each.id === slot.id)?.status;
  // The phone goes along with the dismissal, because the approval later finds the card by it.
  const card = { city: home?.code, id, full_name: name, phone: request?.phone, status: "fired" };
  expect((await api("admin").post("/api/employees", card)).status).toBe(200);
  expect(status()).toBe("quit");
  expect((await decide("manager", "702")).body.reused).toBe(true);
  // Restored by `followPerson`, which `takeBack` calls only for somebody who was fired.
  expect(status()).toBe("confirmed");
});

test("another city's managers neither see nor decide a request, and an observer only sees it", async () => {
  const { api, team, decide } = start();
  const before = team().length;
  expect((await api("manager2").get<RegistrationsReply>("/api/registrations")).body.items).toEqual([]);
  const { items } = (await api("observer").get<RegistrationsReply>("/api/registrations")).body;
  // Newest first: the requests are 50 minutes, 3 hours, 12 days and 41 days old, so "704" stands
  // before "703".
  expect(items.map(({ id, status, canDecide }) => [id, status, canDecide])).toEqual([
    ["701", "pending", false],
    ["702", "pending", false],
    ["704", "rejected", false],
    ["703", "approved", false],
  ]);
  expect([(await decide("manager2", "701")).status, (await decide("observer", "701")).status]).toEqual([403, 403]);
  expect(team()).toHaveLength(before);
});
