/** Which writes the reserve hosts can carry: JSON commands of known families, never files. */

export type Route = "primary" | "gateway" | "cdn";

const SIGN_IN_PATHS = /^\/auth\/(qr\/status|qr\/finish|request-code|verify-code|password|register)$/;

const BLOCKED_PREFIXES = /^\/api\/(ingest|integrations?|v1|provision|system\/delivery|admin)\//;

/** X stands for one path segment, a trailing "/…" for the path itself and everything below it. */
function apiPaths(shapes: readonly string[]): RegExp {
  // A capital X in a shape becomes a whole segment, so "tasks/photo/X" fits tasks/photo/7 but not
  // tasks/photo/7/8. "documents/…" becomes "documents(/.*)?", which fits documents and
  // documents/3.
  const patterns = shapes.map((shape) => shape.replaceAll("X", "[^/]+").replace("/…", "(/.*)?"));
  // The group puts every alternative between the anchors, so a shape may itself contain "|".
  return new RegExp(`^/api/(${patterns.join("|")})$`);
}

/**
 * These are exceptions to the families below: expenses/7/files also fits "expenses/…", and only
 * this list keeps it off the reserve routes.
 */
const FILE_ROUTES = apiPaths([
  "team-chat/rooms/X/uploads/…",
  "team-chat/rooms/X/attachments",
  "broadcasts/media|chat/upload|my/avatar|profile",
  "documents/…",
  "tasks/photo|tasks/photo/X",
  "expenses/X/(receipt|files|files/X)",
  "(inventory/X|inventory-audit)/(files|files/X/delete)",
  "(dir-expense|dir-settlement|shipment|regional-salary)-receipt",
  "audit-review/(submit|resolve)",
  "my/bug-report|employees/set-avatars",
  "posts/…",
  "addon-products/X/image",
  "employees/X/document",
  "share/staged/X",
]);

const JSON_FAMILIES = apiPaths([
  "(user-prefs|users|access-delegations|registrations|academy|ratings|audit|galleries)/…",
  "(broadcasts|chat|presence|team-chat|notifications|push|reminders)/…",
  "(photographer/check|checks|check-delivery-inbox|check-guard|tasks|work-day|operations|points|my)/…",
  "(cities|city-provision|ops-settings|point-coords|quick-links|summary-notes|widget|autumn-status)/…",
  "(dir|director)(-[^/]*)?/…",
  "(reg|shipment)[^/]*/…",
  "(decade-targets|targets|goals|document-folders|expenses|expense-categories|payroll)/…",
  "(gamif-config|hiring|interviews|leads|employees|equipment|onboarding)/…",
  "inventory(-access|-audit)?/…",
  "bug-report/status|system/unclosed-penalty-(cancel|config)",
  "(addon-(issues|products|sales)|employee-bonuses|rates|security/sessions|shift-(slots|templates))/…",
]);

export function isWrite(method: string): boolean {
  return ["POST", "PUT", "PATCH", "DELETE"].includes(method);
}

export function isAllowedWrite(route: Route, method: string, path: string): boolean {
  if (path.startsWith("/auth/")) return method === "POST" && SIGN_IN_PATHS.test(path);
  // No family below covers "me", so without this line the gateway would refuse both paths too.
  if (path === "/api/me/login" || path === "/api/me/password") return method === "POST" && route !== "cdn";
  return !BLOCKED_PREFIXES.test(path) && !FILE_ROUTES.test(path) && JSON_FAMILIES.test(path);
}

export function isRefused(route: Route, method: string, url: URL | undefined): boolean {
  if (route === "primary" || !url || !isWrite(method)) return false;
  // A sign-in path passes here whatever its method: PUT /auth/password is not refused, although
  // isAllowedWrite says no to it.
  return !SIGN_IN_PATHS.test(url.pathname) && !isAllowedWrite(route, method, url.pathname);
}
