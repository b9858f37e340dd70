/*
 * Lets the pay rates be read and changed, for one city or for the whole network. Both routes
 * settle the scope with findScope and answer with the same config. When saving, the body is laid
 * over the present rates, once in the guard to compare the two and once more in apply to store the
 * result.
 */
import type { Call } from "../ground/call";
import { demandUnmoved } from "../ground/fields";
import { cityByCode } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { chatRoutes } from "./chats";
import { networkRatesOf, rateConfig, rateTrail, rateValues, readRates, setCityRates, setNetworkRates } from "./rates";
import { managesRates, seesRates } from "./rights";

/** Without a city it is the whole network. */
function findScope({ world, input }: Call): { city: City | null } {
  return { city: input.city ? cityByCode(world, input.city) : null };
}

function wantedRates({ world, input }: Call, city: City | null) {
  const present = city?.salaryRates ?? networkRatesOf(world).rates;
  return { present, wanted: readRates(input, present) };
}

export const routes = [
  ...chatRoutes,
  read("GET /api/rates", {
    who: seesRates,
    find: findScope,
    reply: ({ world, account }, { city }) => rateConfig(world, city, managesRates(account)),
  }),
  write("POST /api/rates", {
    who: managesRates,
    refusal: "Ставки меняет только главный администратор",
    find: findScope,
    guard(call, { city }) {
      const { present, wanted } = wantedRates(call, city);
      const lastChange = rateTrail.lastChange(call, city?.code ?? "network");
      const current = rateConfig(call.world, city, true);
      demandUnmoved(call.input, rateValues(present), rateValues(wanted), current, lastChange);
    },
    apply(call, { city }) {
      const { world } = call;
      const rates = wantedRates(call, city).wanted;
      // The setter is handed over as a callback because the trail describes whatever rates are in
      // force: if it ran beforehand, the old ones could no longer be read.
      rateTrail.changed(call, { world, city }, { action: "rate_config.update" }, () =>
        city ? setCityRates(city, rates) : setNetworkRates(world, rates),
      );
      return rateConfig(world, city, true);
    },
  }),
];
