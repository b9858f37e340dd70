import { globals } from "../../lib/globals";

/** After a write: the open roster, and the names that the other screens suggest, which are kept per city. */
export async function rosterChanged(): Promise<void> {
  await globals.loadTeam();
  await globals.ensureDirectory(true);
}

/** The interview has its employee now: hiring's lists, here and in other tabs, must not offer the hire again. */
export function announceHire(city: string, interviewId: string): void {
  const change = { source: "team", action: "employee-linked", resources: ["interviews", "candidates", "employees"] };
  globalThis.TarkelHiringSync?.publish({ ...change, city, resourceId: interviewId });
}
