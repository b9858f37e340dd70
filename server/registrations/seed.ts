/*
 * Makes the requests that the first city starts with: two pending, one approved and one rejected.
 * Their times are counted back from `world.startedAt`, so their ages at the start are the same
 * whenever the world is started.
 */
import { DAY_MS, HOUR_MS } from "../../lib/durations";
import type { City } from "../ground/world";
import type { RegistrationRecord } from "./records";

/** Of the two that wait one is a stranger, the other already has a card: by the phone the approval finds it. */
export function seedRegistrations(city: City): RegistrationRecord[] {
  const { world, seed } = city;
  // Other cities start with none, so the fixed ids below occur once in the network.
  if (seed.index !== 0) return [];
  // The first of the team with a phone and no account. If there is nobody like that, "702" gets
  // the fixed name and phone below.
  const known = seed.team.find(({ id, phone }) => phone && !world.accounts.some(({ employeeId }) => employeeId === id));
  const [taken] = seed.team;
  // Spread first in each request, so that the request's own values replace these blanks.
  const blank = { telegram: "", comment: "", employeeId: "" };
  const daysAgo = (days: number) => world.startedAt - days * DAY_MS;
  return [
    {
      ...blank,
      id: "701",
      fullName: "Тимофей Ларин",
      phone: "+79005550171",
      telegram: "larin_photo",
      comment: "Снимал свадьбы, есть своя камера",
      createdAt: world.startedAt - 50 * 60_000,
    },
    {
      ...blank,
      id: "702",
      fullName: known?.fullName ?? "Алина Сомова",
      phone: known?.phone ?? "+79005550172",
      createdAt: world.startedAt - 3 * HOUR_MS,
    },
    {
      ...blank,
      id: "703",
      fullName: taken?.fullName ?? "",
      phone: taken?.phone ?? "",
      createdAt: daysAgo(41),
      decision: { status: "approved", by: "Ольга Громова", at: daysAgo(40) },
      employeeId: taken?.id ?? "",
    },
    {
      ...blank,
      id: "704",
      fullName: "Борис Кравец",
      phone: "+79005550174",
      comment: "Готов работать только по ночам",
      createdAt: daysAgo(12),
      decision: { status: "rejected", by: "Оксана Селезнёва", at: daysAgo(11) },
    },
  ];
}
