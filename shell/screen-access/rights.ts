/*
 * Turns a signed-in profile into the flags and the mobile role that the navigation is built from.
 * A missing or withdrawn profile is replaced by an empty one, so its own flags no longer count.
 */
import type { SignedInProfile } from "../../contracts/profile";
import { isHiringOnly } from "../../lib/domain/hiring-only";

const WITHDRAWN = ["denied", "disabled", "revoked"];

export type MobileRole = "employee" | "recruiter" | "chief" | "regional" | "admin" | "manager";

export type Rights = ReturnType<typeof rightsOf>;

/**
 * What a profile is shown; the server decides what it may do. Some flags must be the boolean `true`, for others any
 * truthy value counts: the difference is meant.
 */
export function rightsOf(signedIn: SignedInProfile | null | undefined) {
  const present = Boolean(signedIn) && !WITHDRAWN.includes(signedIn?.accessState ?? "");
  const profile: SignedInProfile = (present && signedIn) || {};
  const hiringOnly = isHiringOnly(profile);
  const inShell = present && profile.role !== "employee";
  const manages = inShell && !hiringOnly;
  const readOnly = profile.read_only_admin === true || profile.read_only === true;
  // Takes both flags: can_view_all without a read-only flag gives nothing here.
  const viewAll = !hiringOnly && readOnly && profile.can_view_all === true;
  const approver = !hiringOnly && Boolean(profile.can_approve);
  // A read-only approver keeps `dir` but loses `approve`, and sees approvals only through viewAll.
  const approve = approver && !readOnly;
  const admin = !hiringOnly && Boolean(profile.is_admin);
  // An empty city list is no region, so a manager may have `regional` without `recruiting`.
  const hasRegion = profile.can_view_regional === true && Boolean(profile.regional_cities?.length);

  function mobileRole(): MobileRole {
    // The first match wins: a regional access role that can also approve stays "regional", unless
    // viewAll has made it "chief".
    if (!inShell) return "employee";
    if (hiringOnly) return "recruiter";
    if (viewAll) return "chief";
    if (profile.access_role === "regional") return "regional";
    if (profile.access_role === "head_admin" || profile.is_owner || approver) return "chief";
    return admin || profile.can_manage_users ? "admin" : "manager";
  }

  // For `integrity`, a can_view_audit of null or undefined falls back to is_admin, while an
  // explicit false denies even an admin who lacks viewAll.
  return {
    present,
    inShell,
    hiringOnly,
    readOnly,
    viewAll,
    approve,
    admin,
    approvals: viewAll || approve,
    dir: viewAll || approver,
    regional: manages && (viewAll || Boolean(profile.can_view_regional)),
    history: manages,
    integrity: manages && (viewAll || Boolean(profile.can_view_audit ?? profile.is_admin)),
    analytics: viewAll || approve || admin,
    recruiting: hiringOnly || profile.can_manage_users === true || hasRegion,
    mobileRole: mobileRole(),
  };
}
