import { photoUrlOf } from "../../lib/domain/people";
import type { City } from "../ground/world";

export interface Recipient {
  employeeId: string;
  name: string;
  city: string;
  photo: string;
  hasTelegram: boolean;
}

/** The active people of a city, as a message would meet them. */
export function recipientsIn({ code, employees }: City): Recipient[] {
  return employees
    .filter(({ status }) => status === "active")
    .map(({ id, fullName, telegram, photo }) => ({
      employeeId: id,
      name: fullName,
      city: code,
      photo: photo ? `${photoUrlOf(id)}?v=${photo.version}` : "",
      hasTelegram: telegram !== "",
    }));
}
