// Readers of request fields: each gives a value that may be stored, or refuses the request.
import { asText } from "../lib/parse";
import { Refusal } from "./http";

export function readDate(value: unknown): string {
  const date = asText(value);
  const midnight = new Date(`${date}T00:00:00Z`);
  const exists = /^\d{4}-\d\d-\d\d$/.test(date) && midnight.toJSON()?.startsWith(date);
  if (!exists) throw new Refusal(400, "Укажи существующую дату");
  return date;
}
