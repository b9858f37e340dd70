import type { SignedInProfile } from "../../contracts/profile";

/** The only screens of a person who works in hiring alone. */
export const HIRING_ROUTES: readonly string[] = ["recruiting", "interviews", "leads"];

export function isHiringOnly(profile: SignedInProfile | null | undefined): boolean {
  return profile?.hiring_only === true || profile?.access_role === "recruiter";
}
