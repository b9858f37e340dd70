import type { City } from "../ground/world";

export interface Recipient {
  employeeId: string;
  name: string;
  city: string;
  hasTelegram: boolean;
}

/** The active people of a city, as a message would meet them. */
export function recipientsIn({ code, employees }: City): Recipient[] {
  return employees
    .filter(({ status }) => status === "active")
    .map(({ id, fullName, telegram }) => ({
      employeeId: id,
      name: fullName,
      city: code,
      hasTelegram: telegram !== "",
    }));
}
