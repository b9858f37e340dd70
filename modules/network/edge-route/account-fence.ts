// The last gate before the network: every write of the page passes it, whoever sends it and however.
import { isAccountChanging } from "../../../lib/net/account-change";
import { isWrite } from "./allowed-writes";

export const ACCOUNT_HAS_CHANGED = "Аккаунт на устройстве меняется, поэтому запись не отправлена. Обнови страницу";

const SWITCHERS_OWN = /^\/api\/my\/accounts\/(switch|forget)$/;

export function isForeignWrite(method: string, url: URL | undefined): boolean {
  return Boolean(url) && isWrite(method) && isAccountChanging() && !SWITCHERS_OWN.test(url?.pathname ?? "");
}

/** No refusal of the server's: the sender keeps what it holds, and its owner's next page sends it. */
export function refuseForeignWrite(method: string, url: URL): Response | undefined {
  if (!isForeignWrite(method, url)) return undefined;
  const refusal = { ok: false, error: ACCOUNT_HAS_CHANGED, errorCode: "ACCOUNT_CHANGING" };
  return Response.json(refusal, { status: 503, headers: { "Cache-Control": "no-store" } });
}
