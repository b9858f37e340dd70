import { Hono } from "hono";
import { escapeHtml } from "../../lib/dom/html";
import { LAUNCH_KEYS } from "../../lib/launch-link";
import { ASK_TO_LEAVE, SIGN_IN_ENDED } from "../../lib/net/account-change";
import { asText } from "../../lib/parse";
import { accountWith, confirmCurrentPassword, setOwnPassword } from "../account/credentials";
import { type Http, Refusal, type Router, readForm, type Scope } from "../ground/http";
import { admitSession, sessionUnder, signIn, signOut, tokenOf } from "../ground/sessions";

/** The built client. */
export interface SiteFiles {
  text(path: string): Promise<string>;
  /** Undefined when the build has no such file. */
  serve(path: string, request: Request): Promise<Response | undefined>;
  /** The content security policy of its pages. */
  policy?(): Promise<string>;
}

/** By somebody else, not by their own "sign out" in another tab, which takes the cookie along. */
const wasEnded = (http: Http) => sessionUnder(http.var.world, tokenOf(http))?.revoked === true;

/** What a widget wanted from the page stays in the address, where the sign-in page takes it up. */
function signInAddress(http: Http): string {
  const query = Object.entries(http.req.query());
  const wanted = new URLSearchParams(query.filter(([key]) => LAUNCH_KEYS.includes(key)));
  if (wasEnded(http)) wanted.set(SIGN_IN_ENDED, "");
  return wanted.size ? `/login?${wanted}` : "/login";
}

/** Another tab of this device may have changed the account since the form was opened. */
function demandSamePerson({ var: { account } }: Http, login: unknown): void {
  if (login === undefined || asText(login) === account.login) return;
  throw new Refusal(409, "На этом устройстве вошёл другой человек. Проверь логин и повтори");
}

/** Any page or message can hold a link that ends somebody's work. Where the browser does not say whose it is, the referrer does. */
function isOwnLink({ req }: Http): boolean {
  const site = req.header("Sec-Fetch-Site");
  return site ? site === "same-origin" : asText(req.header("Referer")).startsWith(`${new URL(req.url).origin}/`);
}

function refusalText(error: unknown): string {
  if (error instanceof Refusal) return error.message;
  throw error;
}

export function siteRoutes(files: SiteFiles): Router {
  async function guarded(page: Response | Promise<Response>): Promise<Response> {
    const [response, policy] = await Promise.all([page, files.policy?.()]);
    if (policy) response.headers.set("Content-Security-Policy", policy);
    return response;
  }

  async function formPage(http: Http, path: string, values: { LOGIN: string; MESSAGE?: string }): Promise<Response> {
    const page = (await files.text(path)).replace(/\{\{(MESSAGE|LOGIN)\}\}/g, (_mark, name: keyof typeof values) =>
      escapeHtml(values[name]),
    );
    return guarded(http.html(page, values.MESSAGE ? 400 : 200, { "Cache-Control": "no-store" }));
  }

  async function builtFile(http: Http, path: string): Promise<Response> {
    return (await files.serve(path, http.req.raw)) ?? http.text("Файл не найден", 404);
  }

  return (
    new Hono<Scope>()
      .get("/", (http) =>
        admitSession(http) ? guarded(builtFile(http, "/index.html")) : http.redirect(signInAddress(http)),
      )
      .get("/login", (http) =>
        http.req.query(SIGN_IN_ENDED) === undefined || wasEnded(http)
          ? formPage(http, "/login.html", { LOGIN: "" })
          : http.redirect("/login"),
      )
      .post("/login", async (http) => {
        const form = await readForm(http);
        const login = asText(form.login);
        try {
          const account = await accountWith(http.var.world, login, form.password);
          const next = signIn(http, account, { isAdded: http.req.query("add") === "1" });
          await http.env.store?.();
          return http.redirect(next, 303);
        } catch (error) {
          return formPage(http, "/login.html", { LOGIN: login, MESSAGE: refusalText(error) });
        }
      })
      .on(["GET", "POST"], "/logout", (http) => {
        if (http.req.method === "GET" && !isOwnLink(http)) return http.redirect(`/?${ASK_TO_LEAVE}`);
        signOut(http);
        return http.redirect("/login", 303);
      })
      // Both routes lead to this one server. The browser carries the fragment over by itself.
      .get("/start", (http) => http.redirect("/"))
      .use("/account/password", async (http, next) => (admitSession(http) ? next() : http.redirect("/login", 303)))
      .get("/account/password", (http) => formPage(http, "/password.html", { LOGIN: http.var.account.login }))
      .post("/account/password", async (http) => {
        const form = await readForm(http);
        try {
          demandSamePerson(http, form.login);
          await confirmCurrentPassword(http.var, form.currentPassword);
          // A repeat still asks for the old password, so a full disk is to be found out before that is gone.
          await http.env.store?.();
          setOwnPassword(http, asText(form.newPassword), asText(form.repeatPassword));
          http.var.world.intents += 1;
          await http.env.store?.();
          return http.redirect("/", 303);
        } catch (error) {
          return formPage(http, "/password.html", { LOGIN: http.var.account.login, MESSAGE: refusalText(error) });
        }
      })
      // The Android app answers this address itself. The script blocks the page, so a browser may keep the empty one.
      .get("/native-shell.js", (http) =>
        http.body("", 200, { "Content-Type": "text/javascript", "Cache-Control": "max-age=86400" }),
      )
      .get("/favicon.ico", (http) => http.body(null, 204))
      .get("*", (http) => (/\.html$/i.test(http.req.path) ? http.redirect("/") : builtFile(http, http.req.path)))
  );
}
