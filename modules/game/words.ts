// Whom the game is talking to, and how it writes its figures.
import type { GameLevel } from "../../contracts/game";
import { formatNumber } from "../../lib/domain/money";
import { globals } from "../../lib/globals";

export const PROFILE_PATH = "/api/my/gamification-profile";

/** In the currency of the cabinet's city. */
export function cabinetMoney(amount: number): string {
  return globalThis.TarkelPortalShell?.fmtRub(amount) ?? formatNumber(amount);
}

export function xpText(points: number): string {
  return `${formatNumber(points)}\u00a0XP`;
}

export function nextLevelText({ next, toNext }: GameLevel): string {
  return next && `До «${next}» ещё ${formatNumber(toNext)} XP`;
}

/** The cabinet with its home board on: progress is noted, not celebrated. */
export function isQuietGame(): boolean {
  return Boolean(globals.state.portalMode && globalThis.TarkelPortalHomeBeta?.isEnabled());
}

/** Changes with the account and with the employee whose cabinet is looked at. */
function feedbackActor(): string {
  const { profile, portalAs } = globals.state;
  return JSON.stringify([profile?.accountId, profile?.id, portalAs]);
}

export function captureActor(): () => boolean {
  const actor = feedbackActor();
  return () => feedbackActor() === actor;
}
