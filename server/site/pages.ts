import { Hono } from "hono";
import { escapeHtml } from "../../lib/dom/html";
import { asText } from "../../lib/parse";
import { confirmCurrentPassword, findAccount, isPasswordOf, setOwnPassword } from "../account/credentials";
import { type Call, Refusal, type Routes, type Scope } from "../ground/http";
import { admitSession, signIn, signOut } from "../ground/sessions";

/** The built client. */
export interface SiteFiles {
  text(path: string): Promise<string>;
  /** Undefined when the build has no such file. */
  serve(path: string, request: Request): Promise<Response | undefined>;
}

export function siteRoutes(files: SiteFiles): Routes {
  async function formPage(call: Call, path: string, values: { LOGIN: string; MESSAGE?: string }): Promise<Response> {
    const page = (await files.text(path)).replace(/\{\{(MESSAGE|LOGIN)\}\}/g, (_mark, name: keyof typeof values) =>
      escapeHtml(values[name]),
    );
    return call.html(page, values.MESSAGE ? 400 : 200, { "Cache-Control": "no-store" });
  }

  async function builtFile(call: Call, path: string): Promise<Response> {
    return (await files.serve(path, call.req.raw)) ?? call.text("Файл не найден", 404);
  }

  return (
    new Hono<Scope>()
      .get("/", (call) => (admitSession(call) ? builtFile(call, "/index.html") : call.redirect("/login")))
      .get("/login", (call) => formPage(call, "/login.html", { LOGIN: "" }))
      .post("/login", async (call) => {
        const { world } = call.var;
        const form = await call.req.parseBody();
        const account = findAccount(world, asText(form.login));
        if (!account || !(await isPasswordOf(account, form.password))) {
          return formPage(call, "/login.html", { LOGIN: asText(form.login), MESSAGE: "Неверный логин или пароль" });
        }
        return call.redirect(signIn(call, account), 303);
      })
      .on(["GET", "POST"], "/logout", (call) => {
        signOut(call);
        return call.redirect("/login", 303);
      })
      // Both routes lead to this one server. The browser carries the fragment over by itself.
      .get("/start", (call) => call.redirect("/"))
      .use("/account/password", async (call, next) => (admitSession(call) ? next() : call.redirect("/login", 303)))
      .get("/account/password", (call) => formPage(call, "/password.html", { LOGIN: call.var.account.login }))
      .post("/account/password", async (call) => {
        const form = await call.req.parseBody();
        try {
          await confirmCurrentPassword(call, form.currentPassword);
          setOwnPassword(call, asText(form.newPassword), asText(form.repeatPassword));
          return call.redirect("/", 303);
        } catch (error) {
          if (!(error instanceof Refusal)) throw error;
          return formPage(call, "/password.html", { LOGIN: call.var.account.login, MESSAGE: error.message });
        }
      })
      // The Android app answers this address itself. The script blocks the page, so a browser may keep the empty one.
      .get("/native-shell.js", (call) =>
        call.body("", 200, { "Content-Type": "text/javascript", "Cache-Control": "max-age=86400" }),
      )
      .get("/favicon.ico", (call) => call.body(null, 204))
      .get("*", (call) => (/\.html$/i.test(call.req.path) ? call.redirect("/") : builtFile(call, call.req.path)))
  );
}
