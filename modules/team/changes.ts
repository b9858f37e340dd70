import { globals } from "../../lib/globals";

/** After a write: the open roster, and the names that the other screens suggest, which are kept per city. */
export async function rosterChanged(): Promise<void> {
  await globals.loadTeam();
  await globals.ensureDirectory(true);
}
