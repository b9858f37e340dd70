import type { SignedInProfile } from "../../contracts/profile";
import { isRecord } from "../parse";
import { type Answer, isSavedCopy, readJsonSafe } from "./api";

function isProfile(user: unknown): user is SignedInProfile {
  return isRecord(user) && typeof user.role === "string" && user.role !== "";
}

/**
 * Who is signed in, by the server's own, live answer. The sign-in page behind a redirect, that of a hotel's network and a
 * saved copy also answer 200, and none of them says it.
 */
export function profileIn(answer: Answer): SignedInProfile | undefined {
  const { response, reply } = answer;
  const isLive = response.status === 200 && !response.redirected && !isSavedCopy(answer);
  return isLive && reply.ok !== false && isProfile(reply.user) ? reply.user : undefined;
}

export async function confirmedProfile(response: Response | undefined): Promise<SignedInProfile | undefined> {
  return response?.ok ? profileIn({ response, reply: await readJsonSafe(response) }) : undefined;
}
