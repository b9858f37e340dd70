import { cityByCode, isSignedIn, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { weatherReport } from "./forecast";

export const routes = [
  // Open for every city: the weather is no secret, and a refusal would erase what the caller's device has saved.
  read("GET /api/weather", {
    who: isSignedIn,
    find: noCity,
    reply: ({ world, input }) => ({ ok: true, ...weatherReport(cityByCode(world, input.city)) }),
  }),
];
