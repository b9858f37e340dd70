// What the client's link opens. The token is the only key, and it opens nothing once the gallery has expired.
import { fileResponse } from "../ground/files";
import { type Http, Refusal } from "../ground/http";
import { isManagement, seesCity } from "../ground/rights";
import { withoutSignIn } from "../ground/route";
import { admitSession } from "../ground/sessions";
import { galleryPageHtml, gonePageHtml } from "./client-page";
import { archiveResponse } from "./downloads";
import { type FoundGallery, isExpired } from "./records";
import { galleriesOf } from "./store";

/**
 * Sent with both the gallery page and the "gone" page. The policy admits images from this origin
 * and inline styles, which is what the page uses; a script or an outside font would be blocked
 * until it is changed. No referrer is sent because the address holds the token.
 */
const PAGE_HEADERS = {
  "Cache-Control": "no-store",
  "Content-Security-Policy": "default-src 'none'; img-src 'self'; style-src 'unsafe-inline'",
  "Referrer-Policy": "no-referrer",
  "X-Robots-Tag": "noindex",
};

/**
 * A link does not name its city, so the cities are searched in turn. Expired galleries are
 * returned too, and each caller has to check the expiry itself.
 */
function linkedGallery(http: Http): FoundGallery | undefined {
  const linked = http.req.param("token");
  for (const city of http.var.world.cities) {
    const record = galleriesOf(city).find(({ token }) => token === linked);
    if (record) return { city, record };
  }
  return undefined;
}

/** A review goes on after the client's time is over. */
function isReviewer(http: Http, { city, record }: FoundGallery): boolean {
  // These routes run without sign-in, so the account is read only once a session has been
  // admitted.
  if (!admitSession(http)) return false;
  const { account } = http.var;
  return account.employeeId === record.employeeId || (isManagement(account) && seesCity(account, city));
}

/** A link checker's HEAD is nobody's visit. */
function count(http: Http, { record }: FoundGallery, counter: "viewCount" | "downloadCount"): void {
  if (http.req.raw.method === "GET") record[counter] += 1;
}

function showPage(http: Http): Response {
  const found = linkedGallery(http);
  // An unknown token and an expired gallery give the same page and status, and neither is counted.
  if (!found || isExpired(found)) return http.html(String(gonePageHtml()), 404, PAGE_HEADERS);
  count(http, found, "viewCount");
  return http.html(String(galleryPageHtml(found)), 200, PAGE_HEADERS);
}

function sendPhoto(http: Http): Response {
  const found = linkedGallery(http);
  const photo = found?.record.photos.find(({ file }) => file.id === http.req.param("photoId"));
  // The session matters only after expiry; until then the link alone is enough.
  if (!found || !photo || (isExpired(found) && !isReviewer(http, found))) throw new Refusal(404, "Фото не найдено");
  // The presence of the parameter decides, so an empty `?download` is a download too.
  const download = http.req.query("download") !== undefined;
  if (download) count(http, found, "downloadCount");
  const response = fileResponse(photo.file, { download });
  // A review shows each photo twice and steps back and forth, on a phone's line.
  if (!download) response.headers.set("Cache-Control", "private, max-age=300");
  return response;
}

function sendArchive(http: Http): Promise<Response> {
  const found = linkedGallery(http);
  if (!found || isExpired(found)) throw new Refusal(404, "Галерея не найдена");
  // One archive is one download, however many photos it holds. Reviewers have no exception here,
  // unlike with single photos.
  count(http, found, "downloadCount");
  return archiveResponse(found.record, found.record.photos);
}

export const clientLinkRoutes = [
  withoutSignIn("GET /g/:token", showPage),
  withoutSignIn("GET /api/g/:token/photo/:photoId", sendPhoto),
  withoutSignIn("GET /api/g/:token/photos.zip", sendArchive),
];
