// The composition root of the settings screen: it links the six modules and publishes their global names.
import type { Bridge } from "../../contracts/bridge";
import type { TeamAccessHost, TeamAccessIntent } from "../../contracts/team-access";
import { warnOnFailure } from "../../lib/async";
import { html } from "../../lib/dom/html";
import { administersAccess } from "../../lib/domain/account-roles";
import { asText } from "../../lib/parse";
import { publish, requireBridge } from "../../lib/publish";
import { exposeFacades, linkModule } from "./link";
import { operationsOf, words } from "./untyped";

/**
 * Names part of what `bind` demands; the others are checked by name at run time. The
 * `TeamAccessHost` members are optional, which is why they are called with `?.` below.
 */
export type SettingsRuntimeBridge = Partial<TeamAccessHost> &
  Bridge<
    | "getState"
    | "getElements"
    | "openProfileDialog"
    | "readJsonSafe"
    | "escapeHtml"
    | "skeletonHtml"
    | "errorStateHtml"
    | "showToast"
    | "askConfirm"
    | "frontendApiFunction"
    | "fetchRetry"
  >;

/**
 * Each of these must be a function on the app's object, or `bind` refuses it. The team access
 * members are left out, since the code below copes without them.
 */
const REQUIRED = `getState getElements getLiveSyncQuiet openProfileDialog readJsonSafe escapeHtml skeletonHtml showToast
  askConfirm frontendApiFunction installedAppVersion runningInApk pwaIosInstallHint openExpenseDialog
  openInterviewDialog tryOpenWorkdayExit openHomebCityDrill openInterviewEditDialog setPortalTab loadMyAddonSales
  openCheckDialogForToday openAddonSaleDialog fetchRetry ensureCities cityDot roleLabelTone pluralRu errorStateHtml
  formatShortDate findEmployeeByName cityDateIso addDaysIso ensureLateModuleBound callReadyModuleApi`;

/**
 * Keeps the names checked against the bridge type, which `pickWords` alone, taking a string,
 * cannot do.
 */
function pick<Names extends keyof SettingsRuntimeBridge>(app: SettingsRuntimeBridge, ...names: Names[]) {
  return pickWords(app, names.join(" ")) as Pick<SettingsRuntimeBridge, Names>;
}

/**
 * Functions are read once, at link time, so replacing one on `app` later does not reach a linked
 * module. An absent name still yields a key, with the value `undefined`.
 */
function pickWords(app: SettingsRuntimeBridge, list: string): object {
  return Object.fromEntries(words(list).map((name) => [name, Reflect.get(app, name)]));
}

function linkAccountSecurity(app: SettingsRuntimeBridge) {
  const security = linkModule({
    name: "TarkelAccountSecurity",
    file: "account-security",
    load: "start",
    bridge: pick(
      app,
      "getState",
      "getElements",
      "openProfileDialog",
      "readJsonSafe",
      "escapeHtml",
      "skeletonHtml",
      "showToast",
      "askConfirm",
    ),
  });
  exposeFacades("account-security", {
    ...security.effects("bindAccountSecurityEvents", "openSecurityDialog", "switchSecurityTab"),
    ...security.effects("loadPasskeys", "addPasskey", "deletePasskey", "loadSecuritySessions", "loadSecurityLogins"),
    ...security.effects("revokeSession", "updateRevokeAllButton", "revokeAllSessions"),
    ...security.answers({
      // A 60-character user agent is cut to its first 40; an empty or missing one gives the fixed
      // text. `securityWhen` treats an empty stamp likewise, while `roleLabelShort` replaces just
      // null and undefined.
      deviceLabel: (userAgent) => userAgent?.slice(0, 40) || "Неизвестное устройство",
      securityWhen: (stamp) => stamp || "—",
      roleLabelShort: (role) => role ?? "",
      securityAvatar: () => html``,
      securitySessionCard: () => html``,
      revocableOwnSessions: () => [],
    }),
  });
  return security;
}

function linkAccessAdmin(app: SettingsRuntimeBridge) {
  const access = linkModule({
    name: "TarkelAccessAdmin",
    file: "access-admin",
    load: "start",
    bridge: {
      ...pick(app, "getState", "getElements", "fetchRetry", "readJsonSafe", "showToast"),
      ...pick(app, "skeletonHtml", "errorStateHtml", "loadTeamAccessStyle"),
    },
  });
  exposeFacades("access-admin", access.effects("setupUsersAdmin", "loadUserGrants"));
  return access;
}

/**
 * The tabs get the release as a callback and so need no knowledge of the access module or of
 * whether it is bound.
 */
function linkSettingsTabs(app: SettingsRuntimeBridge, releaseAccessPane: () => boolean) {
  const tabs = linkModule({
    name: "TarkelSettingsTabs",
    file: "settings-tabs",
    load: "start",
    bridge: { ...pick(app, "getState", "frontendApiFunction"), releaseAccessPane },
  });
  exposeFacades("settings-tabs", tabs.effects("setupSettingsTabs"));
  return tabs;
}

function linkAppUpdates(app: SettingsRuntimeBridge) {
  const updates = linkModule({
    name: "TarkelAppUpdates",
    file: "app-updates",
    load: "start",
    publishReady: true,
    bridge: pickWords(app, "getState escapeHtml installedAppVersion runningInApk pwaIosInstallHint showToast"),
  });
  const facades = operationsOf(updates, { effects: "renderAboutPane aboutHistInit startBuildWatcher" });
  // A relative path is resolved against the page's origin; a full address keeps its own host.
  const address = updates.answers({ apkUpdateHref: (path) => new URL(asText(path), location.origin).href });
  // Added to the same object so that the group is published in one call.
  facades.apkUpdateHref = address.apkUpdateHref;
  exposeFacades("app-updates", facades);
  return updates;
}

function linkApkDeepLinks(app: SettingsRuntimeBridge) {
  /** Only the last early call of each name counts: two taps on a widget must not open two dialogs. */
  const earlyCalls = new Map<string, unknown[]>();
  const links = linkModule({
    name: "TarkelApkDeepLinks",
    file: "apk-deep-links",
    load: "start",
    publishReady: true,
    bridge: {
      ...pickWords(
        app,
        `getState runningInApk installedAppVersion showToast openExpenseDialog openInterviewDialog tryOpenWorkdayExit
        openHomebCityDrill openInterviewEditDialog setPortalTab loadMyAddonSales openCheckDialogForToday
        openAddonSaleDialog`,
      ),
      // The default argument allows a call without options. The body is read even on an error
      // status, but the caller then gets just `{ ok: false }`; a network failure or an abort
      // rejects instead.
      async requestWidgetToken({ signal }: { signal?: AbortSignal } = {}) {
        const response = await fetch("/api/widget/token", { method: "POST", signal });
        const reply = await app.readJsonSafe(response);
        return response.ok ? reply : { ok: false };
      },
    },
    afterBind(module) {
      // Replays in a later task, after the current bind has run to its end. A direct call of the
      // same name in between removes the stored one, so it is not run twice.
      setTimeout(() => {
        for (const [name, args] of earlyCalls) {
          warnOnFailure(`[module] deferred call failed: apk-deep-links.${name}`, () => module[name]?.(...args));
        }
      });
    },
  });

  // With the module bound, the call goes straight through. Before that its arguments are stored,
  // loading is requested and the caller gets `undefined`; the stored call's later result is not
  // passed back.
  function call(name: string, args: unknown[]): unknown {
    const module = links.bound();
    // Deleting before storing again also moves the name to the end of the map, so the replay
    // follows the order of the last calls. After A, B, A it runs B, then A.
    earlyCalls.delete(name);
    if (module) return module[name]?.(...args);
    earlyCalls.set(name, args);
    return void links.load();
  }

  const names = words("apkWidgetAutoConnect bindExternalLinkBridge stripWidgetDeepLink handleWidgetDeepLink");
  const facades = Object.fromEntries(names.map((name) => [name, (...args: unknown[]) => call(name, args)]));
  // A plain read: before the bind it answers `undefined`, and it neither queues the call nor asks
  // for the script.
  facades._readWidgetDeepLink = (...args) => links.bound()?.readWidgetDeepLink?.(...args);
  exposeFacades("apk-deep-links", facades);
  return links;
}

function linkReminders(app: SettingsRuntimeBridge) {
  const reminders = linkModule({
    name: "TarkelReminders",
    file: "reminders",
    load: "start",
    publishReady: true,
    bridge: pickWords(app, "fetchRetry readJsonSafe escapeHtml showToast askConfirm"),
  });
  const effects =
    "remSyncFields bindReminders loadReminders renderReminders createReminder deleteReminder toggleReminder";
  exposeFacades("reminders", operationsOf(reminders, { effects }));
  return reminders;
}

/** Links from other screens run one after another, and each stops as soon as the person or their rights change. */
function exposeTeamAccess(app: SettingsRuntimeBridge, access: ReturnType<typeof linkAccessAdmin>): void {
  let queue: Promise<unknown> = Promise.resolve();

  async function open(code: string, intent: TeamAccessIntent): Promise<boolean> {
    // The context taken here is the yardstick for the whole run: the person and scope found after
    // each step are compared with it.
    const { profile, cities } = app.getState();
    const context = app.getTeamAccessContext?.();
    // All three must hold: a role that administers access, permissions known to be fresh, and a
    // city that is in the person's own list.
    if (!administersAccess(profile) || !context?.permissionsFresh || !cities.some((city) => city.code === code)) {
      app.showToast("Этот раздел недоступен в текущем режиме доступа", "error");
      return false;
    }
    const openTab = () => globalThis.TarkelSettingsTabs?.openSettingsSection("users");
    // The order matters: the open pane is released before the city changes, and the city is shown
    // after the tab and route have settled. With no access module bound there is no pane to
    // release, so the first step counts as passed.
    const steps = [
      () => access.bound()?.releasePane() ?? true,
      () => app.beforeTeamAccessWorkdayLeave?.(),
      () => app.selectTeamAccessCity?.(code),
      openTab,
      () => app.settleTeamAccessSettingsRoute?.(),
      () => access.bound()?.showCity(code, intent),
    ];
    for (const step of steps) {
      // Just a literal `true` continues. A host function that is absent gives `undefined` and so
      // ends the run, as does an access module still unbound at the last step.
      if ((await step()) !== true) return false;
      // Read again after each wait, because a step may take long enough for another person to sign
      // in or for the scope to change.
      const now = app.getTeamAccessContext?.();
      if (now?.actorKey !== context.actorKey || now.scopeKey !== context.scopeKey) return false;
    }
    // The city may have been switched again while the last step ran, so success is claimed only if
    // the requested one is still current.
    return app.currentTeamAccessCity?.() === code;
  }

  exposeFacades("team-access", {
    async openTeamAccessCity(code, intent = {}) {
      // `all` is not a single city; such a request is turned away without a message and without
      // joining the queue.
      if (!code || code === "all") return false;
      const opened = queue.then(() => open(code, intent));
      // The caller sees a failure through `opened`, while the queue keeps a version that cannot
      // reject; otherwise one failed link would block those after it.
      queue = opened.catch(() => {});
      return opened;
    },
  });
}

function linkSettingsModules(app: SettingsRuntimeBridge) {
  // Linked first because both the team access links and the tabs' release callback reach into it.
  // Its script is requested last, in `ready`.
  const access = linkAccessAdmin(app);
  exposeTeamAccess(app, access);
  return Object.freeze({
    ready: Object.freeze({
      accountSecurity: linkAccountSecurity(app).load(),
      settingsTabs: linkSettingsTabs(app, () => access.bound()?.releasePane() ?? true).load(),
      appUpdates: linkAppUpdates(app).load(),
      apkDeepLinks: linkApkDeepLinks(app).load(),
      reminders: linkReminders(app).load(),
      accessAdmin: access.load(),
    }),
    facadeGroups: words("account-security settings-tabs app-updates apk-deep-links reminders access-admin team-access"),
  });
}

let runtime: ReturnType<typeof linkSettingsModules> | undefined;

/** A second call answers with the first one's record. */
function bind(app: SettingsRuntimeBridge) {
  if (runtime) return runtime;
  // The checks come before any linking, and `runtime` is set after it, so a refused bridge leaves
  // the way open for another `bind`.
  requireBridge("TarkelSettingsRuntime", app);
  // Collects all absent names, so one error lists them together instead of stopping at the first.
  const missing = words(REQUIRED).filter((name) => typeof Reflect.get(app, name) !== "function");
  if (missing.length) throw new TypeError(`TarkelSettingsRuntime bridge misses: ${missing.join(", ")}`);
  runtime = linkSettingsModules(app);
  return runtime;
}

export const settingsRuntime = publish("TarkelSettingsRuntime", { bind });

declare global {
  var TarkelSettingsRuntime: typeof settingsRuntime | undefined;
}
