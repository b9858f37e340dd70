/*
 * Follows a change of a product card to the places that use it: new and corrected sales, issues,
 * the phone's product list, the card's history and the cities' offers. openCatalogue opens a city
 * and adds shortcuts for changing product 1, selling it and listing what a city offers. The
 * expected sums rest on the percent this product starts with, 25.
 */
import { expect, test } from "vitest";
import type { AddonCatalogue, AddonProductHistoryEntry, CatalogueProduct } from "../../contracts/addon-catalogue";
import type { AddonSale } from "../../contracts/addons";
import type { PortalAddonSales } from "../../contracts/portal-checks";
import { cityByCode } from "../ground/rights";
import { TEST_DATE } from "../in-process";
import { openCity } from "../summary/summary.fixture";
import { recordSale, saleRecord } from "../workday/addons";
import { dayOf } from "../workday/days";
import { productsOf } from "./records";

const MAGNET = "/api/addon-products/1";
const STICKER = {
  name: "Наклейка",
  cost_minor: 1000,
  recommended_price_minor: 10_000,
  alert_price_minor: 8000,
  commission_pct: 40,
};

/**
 * `sell` books through recordSale directly, not through a route: one piece for 40_000 at the
 * present moment. `namesIn` derives the city's offer anew at each call.
 */
function openCatalogue() {
  const opened = openCity();
  const { server, city, owner } = opened;
  const day = dayOf(city, TEST_DATE);
  const author = { world: server.world, account: server.account("owner"), source: "crm" };
  return {
    ...opened,
    day,
    change: (body: object) => owner.send<{ item: CatalogueProduct; error?: string }>("PATCH", MAGNET, body),
    sell: () =>
      saleRecord(
        recordSale(author, day, day.shifts, [{ product_id: "1", quantity: 1, line_total_minor: 40_000 }], {
          clientKey: "",
          soldAt: server.world.now(),
        }),
      ),
    namesIn: (code: string) => productsOf(cityByCode(server.world, code)).map(({ name }) => name),
  };
}

test("a new percent applies to the next sale and changes no earlier one", async () => {
  // Taken from a second server where nothing is changed or sold, to compare with at the end.
  const untouched = await openCity().summary("2026-06");
  const { change, sell, summary, day, owner } = openCatalogue();
  const earlier = sell();
  await change({ revision: 1, commission_pct: 50 });
  // 25% of 40_000 is 10_000, and 50% is 20_000.
  expect([earlier.commission_minor, sell().commission_minor]).toEqual([10_000, 20_000]);
  const items = [{ product_id: "1", quantity: 1, line_total_minor: 80_000 }];
  await owner.send("PATCH", `/api/addon-sales/${earlier.id}`, { items, reason: "ошибка" });
  const sales = day.shifts.flatMap((shift) => shift.sales.map(saleRecord));
  // The corrected total is 80_000, and its old 25% gives 20_000. The new percent would have given
  // 40_000.
  expect(sales.find(({ id }) => id === earlier.id)?.commission_minor).toBe(20_000);
  expect(await summary("2026-06")).toEqual(untouched);
});

test("a sale that waited on a phone while its card was changed is booked on the terms of its moment", async () => {
  const { server, change, owner } = openCatalogue();
  const soldAt = server.world.now();
  // The clock moves a minute on, so the change falls after the moment of the sale.
  server.switches.setClock(new Date(soldAt + 60_000).toISOString());
  await change({ revision: 1, name: "Магнит", commission_pct: 10, alert_price_minor: 90_000 });
  const items = [{ product_id: "1", quantity: 1, line_total_minor: 40_000 }];
  const body = { items, client_key: "waited", source_event_at: new Date(soldAt).toISOString() };
  const { sale } = (await server.api("photographer").post<{ sale: AddonSale }>("/api/my/addon-sales", body)).body;
  // The old 25% gives 10_000, where the new 10% would give 4_000. The sum is also under the new
  // alert price of 90_000, so `false` shows that the old threshold was used.
  expect(sale).toMatchObject({ commission_minor: 10_000, below_alert: false });
  const correction = { items: [{ ...items[0], line_total_minor: 35_000 }], reason: "скидка" };
  const corrected = await owner.send<{ sale: AddonSale }>("PATCH", `/api/addon-sales/${sale.id}`, correction);
  // A correction keeps to the terms of the sale's moment as well: 35_000 is under the new alert
  // price too.
  expect(corrected.body.sale).toMatchObject({ total_minor: 35_000, below_alert: false });
});

test("an archived product is no longer issued or offered, but a sale that waited is still taken", async () => {
  const { server, change, sell, post, day, owner } = openCatalogue();
  await change({ revision: 1, active: false });
  const issue = { date: TEST_DATE, shift_id: day.shifts[0]?.id, product_id: "1", quantity: 9 };
  expect((await post("/api/addon-issues", issue)).status).toBe(422);
  const own = await server.api("photographer").get<PortalAddonSales>("/api/my/addon-sales");
  expect(own.body.products.map(({ id }) => id)).not.toContain("1");
  // Terms are looked up by the card and the moment, and whether the card is active plays no part.
  expect(sell().total_minor).toBe(40_000);
  const { history } = (await owner.get<{ history: AddonProductHistoryEntry[] }>(`${MAGNET}/history`)).body;
  // The newest entry comes first.
  expect(history.map(({ action }) => action)).toEqual(["archive", "create"]);
});

test("a save that changes nothing leaves the card and its history as they are", async () => {
  const { change, owner } = openCatalogue();
  const read = async () =>
    (await owner.get<AddonCatalogue>("/api/addon-products")).body.items.find(({ id }) => id === "1");
  const card = await read();
  // Sends each city's setting back just as the reply gave it. The null overrides among them are
  // read as inherited, not as prices.
  const settings = card?.city_settings.map(({ code, enabled, overrides }) => ({
    city_code: code,
    enabled,
    ...overrides,
  }));
  expect((await change({ revision: 1, city_settings: settings })).status).toBe(200);
  // The card holds its revision and the time of its last change, so equality covers these too.
  expect(await read()).toEqual(card);
});

test("a stale revision and another type are refused", async () => {
  const { change } = openCatalogue();
  expect((await change({ revision: 1, name: "Магнит" })).body.item.revision).toBe(2);
  expect((await change({ revision: 1, name: "Другой" })).body.error).toContain("другой руководитель");
  // The revision is the right one here, so the refusal comes from the category.
  expect((await change({ revision: 2, category: "keychain" })).status).toBe(422);
});

test("Russian cities inherit an instant photo, a city abroad needs its own prices, keychains stay at home", async () => {
  const { owner, namesIn, server } = openCatalogue();
  const create = (more: object) =>
    owner.post("/api/addon-products", { ...STICKER, category: "instant_photo", ...more });
  await create({});
  await create({ name: "Спиннер", category: "keychain" });
  const added = (code: string) => namesIn(code).filter((name) => ["Наклейка", "Спиннер"].includes(name));
  // The keychain is sold only in the home city, the photo in both Russian cities, and neither
  // abroad.
  expect(["severogorsk", "primorsk", "aksai"].map(added)).toEqual([["Наклейка", "Спиннер"], ["Наклейка"], []]);

  const abroad = { city_code: "aksai", enabled: true };
  // Refused while the fields are read, before a card is added, so the counts below don't include
  // it.
  expect((await create({ city_settings: [abroad] })).status).toBe(422);
  await create({
    city_settings: [{ ...abroad, cost_minor: 0, recommended_price_minor: 60_000, alert_price_minor: 48_000 }],
  });
  // The cost of 0 counts as the city's own, since only null means inherited. The percent wasn't
  // sent for the city and comes from the card.
  expect(productsOf(cityByCode(server.world, "aksai")).at(-1)).toMatchObject({
    recommended_price_minor: 60_000,
    costMinor: 0,
    commissionPct: 40,
  });
  // Three of the seven active products were made in this test, two of them instant photos.
  expect((await owner.get<AddonCatalogue>("/api/addon-products")).body.summary).toEqual({
    active: 7,
    instant_photos: 5,
    enabled_cities: 5,
  });
});
