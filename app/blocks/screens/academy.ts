/*
 * Links the academy script to the app: the bridge offers it the listed app functions, and the
 * operations drawn from that link are published as globals, namely one binder and two effects.
 */
import { linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

export function startAcademy(): void {
  const academy = linkModule({
    name: "TarkelAcademy",
    file: "academy",
    load: "use",
    publishReady: "deferred",
    bridge: forwardWords(`getState readJsonSafe escapeHtml skeletonHtml showToast askConfirm currentCity _pluralDays
      pluralize portalTodayIso withPortalAs loadGamifProfile openChatLightbox gamifReduceMotion confettiBurst
      playGamifSound spawnXpGain spawnLevelUp spawnBadgeUnlock`),
  });
  exposeUntyped(operationsOf(academy, { binder: "bindAcademy", effects: "loadAcademy setupAcademyAdmin" }));
}
