// The last gate before the network: every request of the page passes it, whoever sends it and however.
import { isAccountChanging } from "../../../lib/net/account-change";
import { isWrite } from "./allowed-writes";

export const ACCOUNT_HAS_CHANGED = "Аккаунт на устройстве меняется, поэтому запись не отправлена. Обнови страницу";

const SWITCHERS_LIST = "/api/my/accounts";
const SWITCHERS_OWN = /^\/api\/my\/accounts\/(switch|forget)$/;

export function isForeignWrite(method: string, url: URL | undefined): boolean {
  return Boolean(url) && isWrite(method) && isAccountChanging() && !SWITCHERS_OWN.test(url?.pathname ?? "");
}

/** The answer would be the next person's: their figures in this one's page, or a denial that means nothing here. */
function isForeignRead(url: URL): boolean {
  // A page that is still starting learns from the answers whose it is.
  const isStarted = !document.body?.classList.contains("booting");
  return url.pathname.startsWith("/api/") && url.pathname !== SWITCHERS_LIST && isStarted && isAccountChanging();
}

/** No refusal of the server's: the sender keeps what it holds, and its owner's next page sends it. */
export function refuseForeignRequest(method: string, url: URL): Response | undefined {
  // 500 where 503 would be asked again, and told as a fault of the network.
  const [error, status] = isWrite(method)
    ? [isForeignWrite(method, url) && ACCOUNT_HAS_CHANGED, 503]
    : [isForeignRead(url) && "Аккаунт на устройстве меняется. Обнови страницу", 500];
  if (!error) return undefined;
  const refusal = { ok: false, error, errorCode: "ACCOUNT_CHANGING" };
  return Response.json(refusal, { status, headers: { "Cache-Control": "no-store" } });
}
