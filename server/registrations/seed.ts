import type { City } from "../ground/world";
import type { RegistrationRecord } from "./records";

/** One is a stranger, the other already has a card: by the phone the approval finds it. */
export function seedRegistrations(city: City): RegistrationRecord[] {
  const { world, seed } = city;
  if (seed.index !== 0) return [];
  const known = seed.team.find(({ id, phone }) => phone && !world.accounts.some(({ employeeId }) => employeeId === id));
  const blank = { telegram: "", comment: "", employeeId: "" };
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
      createdAt: world.startedAt - 3 * 3_600_000,
    },
  ];
}
