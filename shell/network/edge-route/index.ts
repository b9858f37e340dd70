// The innermost layer of the request chain. The same client is served from the primary address and from two
// reserve hosts that can carry less; this module makes up for the difference.
import { warnOnFailure } from "../../../lib/async";
import { holdWhileWriting } from "../../../lib/net/account-change";
import { followNewAccount, readAhead, takeEarlyRead } from "../../../lib/net/early-reads";
import { later } from "../../../lib/net/later";
import { publish } from "../../../lib/publish";
import { HOSTS } from "../../../lib/settings";
import { ACCOUNT_HAS_CHANGED, isForeignWrite } from "./account-fence";
import { isRefused, type Route } from "./allowed-writes";
import { createEdgeFetch, waitForBody } from "./edge-fetch";
import { createLiveReads } from "./live-reads";
import { guardOtherSenders } from "./other-senders";

const mountFallbackBanner = later(() => import("./notices"), "mountFallbackBanner");

const RESERVE_ROUTES: Record<string, Route> = { [HOSTS.mediaCdnHost]: "cdn", [HOSTS.gatewayHost]: "gateway" };

const route = RESERVE_ROUTES[location.hostname.toLowerCase()] ?? "primary";
const isFallback = route !== "primary";
const kind = isFallback ? "yandex" : "primary";

followNewAccount();
const platformFetch = fetch.bind(globalThis);
const liveFetch = createLiveReads(platformFetch);
globalThis.fetch = createEdgeFetch(route, (...request) => takeEarlyRead(...request) ?? liveFetch(...request));
document.documentElement.dataset.tarkelRoute = kind;
guardOtherSenders(
  (method, url) =>
    (isForeignWrite(method, url) && ACCOUNT_HAS_CHANGED) ||
    (isRefused(route, method, url) && "Резервный маршрут работает только на чтение"),
);
holdWhileWriting();
if (isFallback) warnOnFailure("[network] no banner", mountFallbackBanner);

const edgeRoute = publish("TarkelEdgeRoute", {
  kind,
  isFallback,
  primaryOrigin: HOSTS.primaryOrigin,
  fallbackOrigin: `https://${HOSTS.mediaCdnHost}`,
  waitForBody,
  /** Beneath all guards: they see the answers when the screen takes them. */
  readAhead: (paths: readonly string[]) => readAhead(paths, platformFetch),
});

declare global {
  var TarkelEdgeRoute: typeof edgeRoute | undefined;
}
