// What the settings, the shift planning and the onboarding hold for several managers at once.
import type { AdminCitiesReply } from "../../contracts/cities";
import { globals } from "../../lib/globals";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { press } from "./hands";

const colleague = (server: InProcessServer) => server.api("admin");

async function cityIn(server: InProcessServer) {
  const { cities } = (await colleague(server).get<AdminCitiesReply>("/api/cities?all=1")).body;
  return cities.find(({ id }) => id === "2");
}

const changeRent = (fields: object) => async (server: InProcessServer) => {
  const city = await cityIn(server);
  const rent = { enabled: true, day: city?.rent_day, amount: city?.rent_amount, deposit: city?.rent_deposit };
  const office_rent = { ...rent, address: city?.rent_address, revision: city?.rent_revision, ...fields };
  return colleague(server).send("PATCH", "/api/cities/2", { office_rent });
};

const FORMS: SharedForms = {
  "the office's rent": {
    async open(server) {
      const mounted = await mountScreen("settings", "owner", { server });
      await globals.loadAdminCities();
      await press("#citiesTabBtn");
      return mounted;
    },
    field: '.city-row[data-id="2"] .city-rent-amount',
    mine: { text: "61000", held: 61_000 },
    insist: () => press('.city-row[data-id="2"] [data-city-rent-keep]'),
    async held(server) {
      const city = await cityIn(server);
      return [city?.rent_amount, city?.rent_address];
    },
    same: { change: changeRent({ amount: 50_000 }), held: 50_000, shown: "Коллега: 50000" },
    other: { change: changeRent({ address: "ТЦ «Парус»" }), held: "ТЦ «Парус»" },
    gone: "an archived city keeps its row",
  },
};

testSharedForms(FORMS);
