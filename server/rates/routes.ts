import type { Call } from "../ground/call";
import { cityByCode } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { chatRoutes } from "./chats";
import { networkRatesOf, rateConfig, rateTrail, readRates, setCityRates, setNetworkRates } from "./rates";
import { managesRates, seesRates } from "./rights";

/** Without a city it is the whole network. */
function findScope({ world, input }: Call): { city: City | null } {
  return { city: input.city ? cityByCode(world, input.city) : null };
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
    apply(call, { city }) {
      const { world, input } = call;
      const rates = readRates(input, city?.salaryRates ?? networkRatesOf(world).rates);
      rateTrail.changed(call, { world, city }, { action: "rate_config.update" }, () =>
        city ? setCityRates(city, rates) : setNetworkRates(world, rates),
      );
      return rateConfig(world, city, true);
    },
  }),
];
