// What the settings, the shift planning and the onboarding hold for several managers at once.
import type { AdminCitiesReply } from "../../contracts/cities";
import type { ShiftTemplate, ShiftTemplatesReply } from "../../contracts/shifts";
import { globals } from "../../lib/globals";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { press, ready } from "./hands";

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

const EVENING = { weekday: 6, slotTime: "12:00" };

async function templateIn(server: InProcessServer) {
  const { templates } = (await colleague(server).get<ShiftTemplatesReply>("/api/shift-templates?city=severogorsk"))
    .body;
  return templates.find(({ id }) => id === "t1-1");
}

const placesOf = (template: ShiftTemplate | undefined) =>
  template?.cells.find(({ weekday, slotTime }) => weekday === EVENING.weekday && slotTime === EVENING.slotTime)
    ?.capacity;

const changeTemplate = (fields: object) => async (server: InProcessServer) => {
  const { id, name, note, cells } = (await templateIn(server)) ?? {};
  return colleague(server).post("/api/shift-templates", { city: "severogorsk", id, name, note, cells, ...fields });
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
  "a shift template": {
    async open(server) {
      const mounted = await mountScreen("shifts", "manager", { server });
      await press("#shiftTemplatesButton");
      await press('[data-template-edit="t1-1"]');
      return mounted;
    },
    field: "#shiftTemplateForm [name='cell-6-12:00']",
    mine: { text: "3", held: 3 },
    async save() {
      await ready("#shiftTemplateForm:has(#shiftTemplateReceipt:not([data-state=waiting]))");
      await press("#shiftTemplateForm [type=submit]");
    },
    async held(server) {
      const template = await templateIn(server);
      return [placesOf(template), template?.note];
    },
    same: { change: changeTemplate({ cells: [{ ...EVENING, capacity: 9 }] }), held: 9, shown: "Вс 12:00 · Коллега: 9" },
    other: { change: changeTemplate({ note: "Ярмарка" }), held: "Ярмарка" },
    gone: {
      change: (server) => colleague(server).send("DELETE", "/api/shift-templates/t1-1", { city: "severogorsk" }),
      said: /Этот шаблон уже удалён/,
    },
  },
};

testSharedForms(FORMS);
