/*
 * Serves the managers' catalogue of add-on products: listing, creating, changing, photos and
 * history. Both kinds of change, of fields and of the photo, pass through one function, which
 * compares the card before and after and records only a real difference. Each recorded change
 * raises the revision, which the next request must name, and stores the terms valid until then, so
 * that a late sale can still be priced by them.
 */
import type {
  AddonCatalogue,
  AddonCitySetting,
  AddonProductValues,
  CatalogueProduct,
} from "../../contracts/addon-catalogue";
import { termsBy } from "../../lib/domain/addon-catalogue";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandRevision, readChoice } from "../ground/fields";
import { fileFacts, fileResponse, MEGABYTE, PICTURE_TYPES, readUpload, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { citiesInUse, isSignedIn, managesUsers, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, utcTime, type World } from "../ground/world";
import { readCitySettings, readValues } from "./fields";
import { catalogueOf, imageUrlOf, isEnabledIn, NETWORK_COUNTRY, type ProductCard, presentTermsOf } from "./records";

const PHOTO_RULES = {
  maxBytes: 8 * MEGABYTE,
  only: { types: PICTURE_TYPES, refusal: "Выбери фото JPG, PNG или WebP" },
};

function valuesOf(card: ProductCard): AddonProductValues {
  return { name: card.name, category: card.category, ...termsBy((term) => card[term]) };
}

function settingOf(card: ProductCard, city: City): AddonCitySetting {
  // Null tells the form that the city follows the card. An override of 0 is a value of its own and
  // makes `inherited` false.
  const overrides = termsBy((term) => card.cities[city.code]?.overrides[term] ?? null);
  const inherited = Object.values(overrides).every((value) => value === null);
  return { code: city.code, enabled: isEnabledIn(card, city), inherited, overrides };
}

function itemOf(world: World, card: ProductCard): CatalogueProduct {
  const isOfNetwork = card.category === "instant_photo";
  // Entries are added at the end, so the last one is the latest change.
  const last = card.history.at(-1);
  return {
    id: card.id,
    ...valuesOf(card),
    active: card.active,
    revision: card.revision,
    scope: isOfNetwork ? "network" : "city",
    enabled_city_count: citiesInUse(world).filter((city) => isEnabledIn(card, city)).length,
    country_code: NETWORK_COUNTRY,
    city_settings: isOfNetwork ? citiesInUse(world).map((city) => settingOf(card, city)) : [],
    image_url: imageUrlOf(card),
    updated_at: last?.created_at ?? "",
    updated_by_name: last?.actor_name ?? "",
  };
}

const trail = auditTrail<{ world: World; card: ProductCard }>({
  entity: "addon_product",
  right: managesUsers,
  describe({ world, card }) {
    const { name, category, active, commission_pct: commissionPct, image } = card;
    const money = { costMinor: card.cost_minor, priceMinor: card.recommended_price_minor };
    // Taken in the form of the reply: a Russian city without a stored setting and one stored as
    // enabled with only nulls look the same, so storing the second is no difference.
    const cities = itemOf(world, card).city_settings;
    const more = { alertPriceMinor: card.alert_price_minor, cities, image: image ? fileFacts(image) : null };
    const fields = { name, category, active, commissionPct, ...money, ...more };
    return { id: card.id, city: null, fields, target: { route: "settings", recordLabel: name } };
  },
});

function namedCard({ world, input }: Call): { city: null; card: ProductCard } {
  const card = catalogueOf(world).find(({ id }) => id === input.id);
  if (!card) throw new Refusal(404, "Товар не найден");
  return { city: null, card };
}

function guard({ input }: Call, { card }: { card: ProductCard }): void {
  demandRevision(input.revision, card.revision, "Товар уже изменил другой руководитель. Сверь его и сохрани снова");
}

/**
 * Call it after the card has its new values, because `after` is read from the card itself. A new
 * card starts at revision 0, so its "create" entry brings it to 1.
 */
function remember({ world, account }: Call, card: ProductCard, action: string, before: AddonProductValues | null) {
  const made = { created_at: utcTime(world.now()), actor_name: account.fullName };
  card.history.push({ action, before, after: valuesOf(card), ...made });
  card.revision += 1;
}

function change(call: Call, card: ProductCard, next: Partial<ProductCard>) {
  const { world } = call;
  // This and the next lines must run before Object.assign overwrites the card. The stored terms
  // share the card's `cities` object, so a change has to bring a new object and never edit the old
  // one in place.
  const before = valuesOf(card);
  const earlier = { until: world.now(), terms: presentTermsOf(card) };
  const switched = next.active ? "restore" : "archive";
  // A new photo sends no `active`, which falls back to the card's own and gives "update". Sending
  // false to an active card gives "archive", even if other fields change with it.
  const action = (next.active ?? card.active) === card.active ? "update" : switched;
  const note = { action: `addon_product.${action}` } as const;
  if (trail.changed(call, { world, card }, note, () => Object.assign(card, next))) {
    // Added in order of time, as soldAt takes the first entry whose `until` is later than the
    // sale. With entries until 100 and 200, a sale at 150 gets the terms of the second, and one at
    // 200 the present terms.
    card.earlier.push(earlier);
    remember(call, card, action, before);
  }
  return { ok: true, item: itemOf(world, card) } as const;
}

function catalogue(world: World): AddonCatalogue {
  const active = catalogueOf(world).filter((card) => card.active);
  const photos = active.filter(({ category }) => category === "instant_photo");
  // A city counts once it has at least one active instant photo; keychains don't count.
  const connected = citiesInUse(world).filter((city) => photos.some((card) => isEnabledIn(card, city)));
  return {
    items: catalogueOf(world).map((card) => itemOf(world, card)),
    cities: citiesInUse(world).map(({ code, title, countryCode, currencyCode }) => ({
      code,
      title,
      country_code: countryCode,
      currency_code: currencyCode,
    })),
    summary: { active: active.length, instant_photos: photos.length, enabled_cities: connected.length },
  };
}

export const routes = [
  read("GET /api/addon-products", {
    who: managesUsers,
    find: noCity,
    reply: ({ world }) => ({ ok: true, ...catalogue(world) }),
  }),
  write("POST /api/addon-products", {
    who: managesUsers,
    find: noCity,
    apply(call) {
      const { world, input } = call;
      const category = readChoice(input.category, "Тип", ["keychain", "instant_photo"]);
      // Settings sent with a keychain are ignored.
      const cities = category === "instant_photo" ? readCitySettings(world, input.city_settings) : {};
      const values = { ...readValues(input), category, cities, active: input.active !== false };
      const card: ProductCard = { id: newId(world), ...values, revision: 0, history: [], earlier: [] };
      catalogueOf(world).push(card);
      // Gives the card its first history entry, so itemOf below has a time and a name to show.
      remember(call, card, "create", null);
      trail.created(call, { world, card }, { action: "addon_product.create" });
      return { ok: true, item: itemOf(world, card) };
    },
  }),
  write("PATCH /api/addon-products/:id", {
    who: managesUsers,
    find: noCity,
    // An unknown product ends in 404 before revisions are compared.
    guard: (call) => guard(call, namedCard(call)),
    apply(call) {
      const { world, input } = call;
      const { card } = namedCard(call);
      // A request may leave the category out or repeat it.
      if ((input.category ?? card.category) !== card.category) throw new Refusal(422, "Тип товара изменить нельзя");
      const sent = card.category === "instant_photo" ? readCitySettings(world, input.city_settings) : {};
      const active = typeof input.active === "boolean" ? input.active : card.active;
      // Fields that weren't sent are filled from the card, then all go through the same checks.
      // Cities are merged by code: a sent city replaces its whole setting, and the others keep
      // theirs.
      return change(call, card, { ...readValues({ ...card, ...input }), active, cities: { ...card.cities, ...sent } });
    },
  }),
  write("POST /api/addon-products/:id/image", {
    who: managesUsers,
    find: noCity,
    prepare: ({ input }) => readUpload("product", input.data_url, PHOTO_RULES),
    guard: (call) => guard(call, namedCard(call)),
    // The stored photo has a new id, which imageUrlOf puts into the address. The revision goes up
    // as with any other change.
    apply: (call, _network, photo) => change(call, namedCard(call).card, { image: storeFile(call.world, photo) }),
  }),
  read("GET /api/addon-products/:id/image", {
    who: isSignedIn,
    find: noCity,
    // Asks only for a sign-in, while the other routes here ask for managesUsers.
    reply(call) {
      const { image } = namedCard(call).card;
      if (!image) throw new Refusal(404, "Файл не найден");
      // The browser may keep the photo for 86400 seconds, which is one day.
      const response = fileResponse(image);
      // Another photo has another address.
      response.headers.set("Cache-Control", "private, max-age=86400");
      return response;
    },
  }),
  read("GET /api/addon-products/:id/history", {
    who: managesUsers,
    find: noCity,
    // A reversed copy, so the stored history stays oldest first, as itemOf relies on.
    reply: (call) => ({ ok: true, history: namedCard(call).card.history.toReversed() }),
  }),
];
