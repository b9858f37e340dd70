import { forward } from "../../../lib/bridge";
import { drawQrPlaceholder } from "../../../lib/dom/qr-placeholder";
import { expose } from "../../../lib/globals";
import { linkModule } from "../link";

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

function linkImageUtils(): void {
  const images = linkModule({ name: "TarkelImageUtils", file: "image-utils", late: true });
  expose({
    async resizeImage(file, size) {
      const module = images.bound() ?? (await images.ready);
      if (!module) throw new Error("Image utilities are unavailable");
      return module.resizeImage(file, size);
    },
    async renderQrToCanvas(canvas, text) {
      const module = images.bound() ?? (await images.ready);
      if (module) module.renderQrToCanvas(canvas, text);
      else drawQrPlaceholder(canvas);
    },
  });
}

export function startEmployeeAccessProfile(): void {
  linkScreenAccess();
  linkImageUtils();
}
