/** What differs between deployments. The local server seeds its world from the same values. */
import type { AppVersionRecord } from "../contracts/app-updates";
import type { CityRecord } from "../contracts/city";

export const WEB_VERSION = 1209;

export const DEFAULT_CITY = { code: "severogorsk", title: "Северогорск", timezone: "Europe/Moscow" } as const;

interface KnownCity extends CityRecord {
  title: string;
  timezone: string;
  color: string;
  /** For the phone's top bar. */
  shortTitle: string;
}

/** Those with a colour of their own. A page whose city list does not come goes by what is said of them here. */
export const KNOWN_CITIES: readonly KnownCity[] = [
  { ...DEFAULT_CITY, color: "#34c783", shortTitle: "СВГ" },
  { code: "primorsk", title: "Приморск", timezone: "Europe/Moscow", color: "#4f9ee2", shortTitle: "ПРМ" },
  { code: "zarechye", title: "Заречье", timezone: "Europe/Moscow", color: "#b07de2", shortTitle: "ЗРЧ" },
  { code: "kedrovsk", title: "Кедровск", timezone: "Asia/Novosibirsk", color: "#e2914f", shortTitle: "КДР" },
  {
    code: "aksai",
    title: "Аксай",
    timezone: "Asia/Almaty",
    currency_code: "KZT",
    locale: "ru-KZ",
    color: "#4fd9c4",
    shortTitle: "АКС",
  },
];

export const HOSTS = {
  primaryOrigin: "https://crm.tarkel.example",
  mediaCdnHost: "media.tarkel.example",
  gatewayHost: "gateway.tarkel.example",
} as const;

/** By this name Android tells a page that the companion app has opened it. */
export const ANDROID_APP_ID = "example.tarkel.operations";

/** Of the intent links that the app takes. */
export const ANDROID_APP_SCHEME = "tarkelcrm";

/**
 * The Android package that this deployment publishes: `apk`, `apkVersionName`, `apkUrl` and `apkSha256`. The build puts it into
 * the record by which running pages learn of something newer.
 */
export const ANDROID_RELEASE: Partial<AppVersionRecord> = {};

/** Links that the Android app opens in the messenger, the dialler or the map itself: with `path` only those below it. */
export const APP_LINK_HOSTS: readonly { host: string; path?: string }[] = [
  { host: "t.me" },
  { host: "telegram.me" },
  { host: "telegram.org" },
  { host: "vk.com" },
  { host: "vk.me" },
  { host: "wa.me" },
  { host: "whatsapp.com" },
  { host: "maps.google.com" },
  { host: "google.com", path: "/maps" },
  { host: "yandex.ru", path: "/maps" },
  { host: "yandex.com", path: "/maps" },
  { host: "2gis.ru" },
  { host: "2gis.com" },
  { host: "maps.apple.com" },
];

/** The web link host of the MAX messenger. */
export const MAX_LINK_HOST = "max.example";

/**
 * Public map services. Without `tiles` the city's map lies on a plain grid, and without `frame` so does the table's map.
 * The key of the keyed map comes from the server.
 */
export const MAPS = {
  tiles: "https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png",
  keyedScript: "https://mapgl.2gis.com/api/js/v1",
  frame: "https://yandex.ru/map-widget/v1/",
  route: "https://yandex.ru/maps/?rtt=auto&rtext=~{lat},{lon}",
  place: "https://2gis.ru/geo/{lon},{lat}",
  city: "https://2gis.ru/{city}",
};

export const STORAGE_PREFIX = `tarkel-operations:${DEFAULT_CITY.code}`;

/**
 * The two who decide for the whole network, in the cases in which sentences name them, and as whose the director's debts are kept.
 * The other languages have these names in `shell/kit/i18n/common-texts.ts`.
 */
export const OWNERS = {
  both: "Лерант и Зорвика",
  either: "Лерант или Зорвика",
  toBoth: "Леранту и Зорвике",
  byEither: "Лерантом или Зорвикой",
  partner: "Зорвика",
  creditor: "Зорвикос",
  toCreditor: "Зорвикосу",
} as const;

/** Shifts entered under this name or Telegram handle are tests: an approver cancels them without a detour. */
export const TEST_IDENTITY = "tarkel_test";

/** Has full access in every city's chats, and no team or template changes that. `tgId` is the number of their account. */
export const PROTECTED_PRINCIPAL = { tgId: "1", vkId: "410001", vkUsername: "tarkel_owner" } as const;
