// The last gate before the network: every request of the page passes it, whoever sends it and however.
import { isAccountChanging } from "../../../lib/net/account-change";
import { isWrite } from "./allowed-writes";

export const ACCOUNT_HAS_CHANGED = "Аккаунт на устройстве меняется, поэтому запись не отправлена. Обнови страницу";

const SWITCHERS_LIST = "/api/my/accounts";
const SWITCHERS_OWN = /^\/api\/my\/accounts\/(switch|forget)$/;

export function isForeignWrite(method: string, url: URL | undefined): boolean {
  return Boolean(url) && isWrite(method) && isAccountChanging() && !SWITCHERS_OWN.test(url?.pathname ?? "");
}

/** Anna's page still reads while Boris signs in on the same device: the answer would bring his figures, or a refusal for him. */
function isForeignRead(url: URL): boolean {
  // A page that is still starting does not know yet who is signed in, and takes whoever answers.
  const isStarted = !document.body?.classList.contains("booting");
  return url.pathname.startsWith("/api/") && url.pathname !== SWITCHERS_LIST && isStarted && isAccountChanging();
}

/** Answers in place of the server. The statuses are such that a write stays in the outbox, until its person is back. */
export function refuseForeignRequest(method: string, url: URL): Response | undefined {
  // A read gets 500: after 503 it would be repeated, and shown as a failure of the network.
  const [error, status] = isWrite(method)
    ? [isForeignWrite(method, url) && ACCOUNT_HAS_CHANGED, 503]
    : [isForeignRead(url) && "Аккаунт на устройстве меняется. Обнови страницу", 500];
  if (!error) return undefined;
  const refusal = { ok: false, error, errorCode: "ACCOUNT_CHANGING" };
  return Response.json(refusal, { status, headers: { "Cache-Control": "no-store" } });
}
