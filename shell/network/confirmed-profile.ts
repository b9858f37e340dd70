import type { SignedInProfile } from "../../contracts/profile";
import { isSavedCopy, readJsonSafe } from "../../lib/net/api";
import { isRecord } from "../../lib/parse";

function isProfile(user: unknown): user is SignedInProfile {
  return isRecord(user) && typeof user.role === "string" && user.role !== "";
}

/**
 * Who is signed in, by the server's own, live answer. The sign-in page behind a redirect, that of a hotel's network and a
 * saved copy also answer 200, and none of them says it.
 */
export async function confirmedProfile(response: Response | undefined): Promise<SignedInProfile | undefined> {
  if (response?.status !== 200 || response.redirected) return undefined;
  const reply = await readJsonSafe(response);
  return isProfile(reply.user) && reply.ok !== false && !isSavedCopy({ response, reply }) ? reply.user : undefined;
}
