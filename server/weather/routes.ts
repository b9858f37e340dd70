import { cityByCode, isSignedIn, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { weatherReport } from "./forecast";

export const routes = [
  // Open for every city: the weather is no secret, and a refusal would erase what the caller's device has saved.
  read("GET /api/weather", {
    who: isSignedIn,
    find: noCity,
    reply({ world, input }) {
      const city = cityByCode(world, input.city);
      if (city.seed.points.length) return { ok: true, ...weatherReport(city) };
      // The forecast is made up for the demo's cities. Elsewhere people would dress by it.
      const { code, title, timezone } = city;
      return { ok: true, available: false, errorCode: "NO_FORECAST", city: { code, title, timezone } };
    },
  }),
];
