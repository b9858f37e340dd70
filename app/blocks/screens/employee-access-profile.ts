import { drawQrPlaceholder } from "../../../lib/dom/qr-placeholder";
import { cityFacts } from "../../../lib/domain/city";
import { initialsOf, roleLabelTone, shortFio } from "../../../lib/domain/people";
import { expose, globals } from "../../../lib/globals";
import { callGlobal, forward } from "../bridge";
import { linkModule } from "../link";

/** The profile menu's old destinations, now sections of the one settings screen. */
const SETTINGS_SECTIONS = new Map([
  ["notifications", "general"],
  ["preferences", "look"],
]);

const no = () => false;

function linkScreenAccess(): void {
  const bridge = {
    ...forward("getState", "getElements"),
    queryAll: (selector: string) => document.querySelectorAll(selector),
    getById: (id: string) => document.getElementById(id),
    navigate(route: string): void {
      location.hash = route;
    },
  };
  const access = linkModule({
    name: "TarkelScreenAccess",
    file: "screen-access",
    load: "start",
    publishReady: true,
    bridge,
  });
  expose({
    ...access.answers({
      canSeeDir: no,
      canSeeRegional: no,
      canSeeHistory: no,
      canSeeIntegrity: no,
      canSeeGoals: no,
      canSeeAnalytics: no,
      canApprove: no,
      canViewApprovals: no,
      isAdminUser: no,
    }),
    ...access.effects(
      "applyDirAccess",
      "applyRegionalAccess",
      "applyLeaderboardAccess",
      "applyHistoryAccess",
      "applyIntegrityAccess",
      "applyGoalsAccess",
      "applyApprovalsAccess",
    ),
  });
}

function switchSettingsTab(name = ""): void {
  const section = SETTINGS_SECTIONS.get(name) ?? (name || "profile");
  document.getElementById("settingsPage")?.setAttribute("data-pending-settings-tab", section);
  const opened = globalThis.TarkelSettingsTabs?.openSettingsSection(section);
  if (!opened) location.hash = "settings";
}

function linkImageUtils(): void {
  const images = linkModule({ name: "TarkelImageUtils", file: "image-utils", load: "start" });
  expose({
    async resizeImage(file, size) {
      const module = images.bound() ?? (await images.load());
      if (!module) throw new Error("Image utilities are unavailable");
      return module.resizeImage(file, size);
    },
    async renderQrToCanvas(canvas, text) {
      const module = images.bound() ?? (await images.load());
      if (module) module.renderQrToCanvas(canvas, text);
      else drawQrPlaceholder(canvas);
    },
  });
}

function linkProfileEditor(): void {
  const editor = linkModule({
    name: "TarkelProfileEditor",
    file: "profile-editor",
    load: "start",
    bridge: {
      ...forward("getElements", "getState", "roleLabelTone", "initialsOf", "currentCityTitle", "escapeHtml"),
      ...forward("switchSettingsTab", "resizeImage", "readJsonSafe", "showToast"),
      cityTitleOf: (code: string) => cityFacts(globals.state.cities, code).title,
    },
  });
  expose({
    ...editor.effects(
      "bindProfileEditorEvents",
      "renderProfileChip",
      "updateSidebarUser",
      "openProfileDialog",
      "handleAvatarFile",
      "submitProfile",
    ),
    ...editor.answers({ renderProfileCities: () => {}, renderAvatarPreview: () => {} }),
    loadProfileEditorModule: editor.load,
  });
}

export function startEmployeeAccessProfile(): void {
  linkScreenAccess();
  expose({
    initialsOf,
    shortFio,
    roleLabelTone,
    switchSettingsTab,
    loadRoleAchievements: (...args) => callGlobal("gamificationLiveCall", "loadRoleAchievements", args),
    renderRoleAchievements: (...args) => callGlobal("gamificationLiveCall", "renderRoleAchievements", args),
  });
  linkImageUtils();
  linkProfileEditor();
}
