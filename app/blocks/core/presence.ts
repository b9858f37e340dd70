import { initialsOf } from "../../../lib/domain/people";
import { globals } from "../../../lib/globals";
import { asText } from "../../../lib/parse";
import { forward, forwardUntyped } from "../bridge";
import { exposeFacades, linkModule } from "../link";

const RETRY_MS = 15_000;

const AVATAR_PALETTE = [
  "#db493f",
  "#e0823a",
  "#caa23b",
  "#5aa469",
  "#3f9d9d",
  "#4f7fd0",
  "#7a6bd1",
  "#b85ec0",
  "#c85a86",
  "#6b8a3f",
] as const;

/** One person has one colour on every device. */
export function avatarColor(seed: string | number | null | undefined): string {
  const hash = asText(seed)
    .split("")
    .reduce((sum, unit) => (sum * 31 + unit.charCodeAt(0)) >>> 0, 0);
  return AVATAR_PALETTE[hash % AVATAR_PALETTE.length] ?? AVATAR_PALETTE[0];
}

export function startPresence(): void {
  const bridge = {
    ...forwardUntyped(["getDocument", "getWindow", "escapeHtml"]),
    ...forward("getState", "getElements", "currentCity", "selectCity", "readJsonSafe", "showToast"),
    ...forward("refreshDayStatus", "mergeServerShifts"),
    request: forward("fetchScoped").fetchScoped,
    getRoutes: () => globals.ROUTES,
    avatarColor,
    initials: (name: string) => initialsOf(name) || "?",
    currentUserId: () => asText(globals.state.profile?.id),
    setTimer: (run: () => void, ms: number) => window.setTimeout(run, ms),
    clearTimer: (timer: number | undefined) => window.clearTimeout(timer),
    setInterval: (run: () => void, ms: number) => window.setInterval(run, ms),
    setRouteHash(route: string) {
      location.hash = `#${route}`;
    },
    createIcons: (root?: Element) => globalThis.TarkelIcons?.hydrate(root ?? document.body),
  };
  const presence = linkModule({
    name: "TarkelPresence",
    file: "presence",
    load: "start",
    ordered: false,
    publishReady: true,
    bridge,
  });
  const { setup, start, touch } = presence.effects("setup", "start", "touch");
  // Every paint of the board asks for the marks; without the module there are none, and nothing to load it for.
  const { renderEditingLocks } = presence.answers({ renderEditingLocks() {} });
  let isRetryDue = false;

  async function startUntilLoaded(): Promise<void> {
    start();
    if ((await presence.load()) || isRetryDue) return;
    isRetryDue = true;
    setTimeout(() => {
      isRetryDue = false;
      startUntilLoaded();
    }, RETRY_MS);
  }

  exposeFacades("presence", {
    setupPresence: setup,
    startPresence: startUntilLoaded,
    presenceTouch: touch,
    renderWorkdayEditingLocks: renderEditingLocks,
  });
}
