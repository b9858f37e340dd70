/*
 * Each trigger compares the key of the current session with the one the service was last started
 * for. A new key starts the service, an empty one stops it, and an equal one changes nothing. The
 * generation and the key together show a start that it was overtaken while it waited. The surface
 * is optional and reached through `surface?.`; it has to be created before `installTeamChat`,
 * which installs it once.
 */
import type { ChatSurface, ChatSurfaceOperation, TeamChat } from "../../contracts/planned-modules";
import { forward } from "../../lib/bridge";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { expose } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { publish } from "../../lib/publish";
import { door } from "../door";
import { state } from "../state";

/** The chat's service runs behind every screen. It is optional: no failure of it is shown or blocks anything. */

const SURFACE_OPERATIONS: readonly ChatSurfaceOperation[] = [
  "openTeamChatFromNotice",
  "teamChatDockParent",
  "syncTeamChatDockLauncher",
  "createTeamChatDock",
  "openTeamChatDock",
  "closeTeamChatDock",
  "teamChatMessageLink",
  "consumeTeamChatMessageLink",
];

let surface: ChatSurface | undefined;
/** The session for which the service runs or is being started; empty while it is stopped. */
let serviceKey = "";
/**
 * The key alone cannot tell two starts for the same session apart. Start, stop and start again
 * give generations 1, 2 and 3, so the first cannot pass for the third.
 */
let serviceGeneration = 0;

async function loadTeamChatModule(): Promise<TeamChat | null> {
  const entry = door.entryOf("chats");
  // A hiring-only profile gets null even if the module is already present.
  if (isHiringOnly(state.profile)) return null;
  if (entry) await door.ensure(entry);
  return globalThis.TarkelTeamChat ?? null;
}

function looksThroughAnotherPerson(): boolean {
  return Boolean(state.portalAs || new URLSearchParams(location.search).get("as"));
}

/**
 * An empty key means that this person may not chat now. The role is part of the key, so a changed
 * role counts as a new session and starts the service anew.
 */
function teamChatSessionKey(): string {
  const { profile } = state;
  if (!profile?.role || isHiringOnly(profile) || state.bootHalted || looksThroughAnotherPerson()) return "";
  const user = asText(profile.uid || profile.telegram_user_id || profile.telegramUserId || profile.id);
  const employee = asText(profile.employeeId || profile.employee_id);
  return user || employee ? JSON.stringify([user, employee, profile.role]) : "";
}

/** Answers whether the service runs. */
async function startService(sessionKey: string, isWanted: () => boolean): Promise<boolean> {
  const chat = await loadTeamChatModule();
  // The session may have changed during the load, and a start for the old one must not reach the
  // chat.
  if (!isWanted()) return false;
  const workflow = forward("openTaskFromTeamChat", "openLinkedTaskFromTeamChat", "openCRMCardFromTeamChat");
  const actor = await chat?.startService({
    sessionKey,
    // Compares with the key of the moment, so it turns false when the profile changes, before any
    // stop arrives.
    canRun: () => teamChatSessionKey() === sessionKey,
    openChat: () => surface?.openTeamChatDock(),
    openTaskFromMessage: workflow.openTaskFromTeamChat,
    openLinkedTask: workflow.openLinkedTaskFromTeamChat,
    openCRMCard: workflow.openCRMCardFromTeamChat,
  });
  // No actor counts as a failed start, and so does an actor that arrives after its session has
  // gone.
  return Boolean(actor) && isWanted();
}

async function syncTeamChatService(): Promise<void> {
  if (!door.entryOf("chats") && !globalThis.TarkelTeamChat) return;
  const key = teamChatSessionKey();
  surface?.syncTeamChatDockLauncher();
  if (key !== serviceKey) {
    // Set before the wait, so a trigger that comes during the start finds an equal key and does
    // not start a second one.
    serviceKey = key;
    const generation = ++serviceGeneration;
    if (!key) return globalThis.TarkelTeamChat?.stopService();
    const isWanted = () => generation === serviceGeneration && teamChatSessionKey() === key;
    if (!(await startService(key, isWanted).catch(() => false))) {
      // The next trigger tries again.
      if (generation === serviceGeneration) serviceKey = "";
      return;
    }
    surface?.syncTeamChatDockLauncher();
  }
  // Also reached when the key has not changed, so a message link that arrives later is taken up
  // without a restart.
  if (key) surface?.consumeTeamChatMessageLink(key);
}

export function createTeamChatSurface(): void {
  surface = globalThis.TarkelTeamChatSurfaceRuntime?.create({
    ...forward("getState", "flushWorkdayPending", "showToast"),
    document,
    MutationObserver,
    // Wrapped so that the timer is called as a plain global and not as a method of this object,
    // which browsers reject.
    setTimeout: (run: () => void, ms: number) => setTimeout(run, ms),
    teamChatSessionKey,
  });
}

export function installTeamChat(): void {
  publish("TarkelTeamChatDock", {
    // The surface is looked up at the time of the call, so without one these do nothing.
    open: (...args: unknown[]) => surface?.openTeamChatDock(...args),
    close: (...args: unknown[]) => surface?.closeTeamChatDock(...args),
    // Without the surface a launcher would be a button that does nothing.
    available: () => Boolean(surface && teamChatSessionKey()),
    isOpen: () => surface?.isOpen() ?? false,
  });
  surface?.install();

  for (const event of ["hashchange", "focus", "pageshow"]) addEventListener(event, syncTeamChatService);
  document.addEventListener("visibilitychange", () => document.hidden || syncTeamChatService());
  // The first start after the sign-in comes when the body loses "booting".
  new MutationObserver(syncTeamChatService).observe(document.body, { attributeFilter: ["class"] });
}

expose({
  loadTeamChatModule,
  teamChatSessionKey,
  syncTeamChatService,
  ...Object.fromEntries(SURFACE_OPERATIONS.map((name) => [name, (...args: unknown[]) => surface?.[name](...args)])),
});
