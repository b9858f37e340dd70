// What the server does by itself as time passes. It goes by the world's clock, so a test only has to set that.
import { worldRecords } from "./records";
import type { Author, World } from "./world";

export interface DueWork {
  name: string;
  /** The least time between two runs. */
  everyMs: number;
  /** Does what fell due after `since` and up to now, once, however long that was. */
  run(author: Author, since: number): void;
}

const lastRuns = worldRecords("ground.lastRuns", () => new Map<string, number>());

export function systemAuthor(world: World): Author {
  return { world, account: { id: 0, fullName: "система" }, source: "system" };
}

/** A job that fails stops neither the others nor the request that it ran before. */
export function runDueWork(world: World, jobs: readonly DueWork[]): void {
  const now = world.now();
  for (const job of jobs) {
    const since = lastRuns(world).get(job.name) ?? world.startedAt;
    if (now - since < job.everyMs) continue;
    lastRuns(world).set(job.name, now);
    try {
      job.run(systemAuthor(world), since);
    } catch (error) {
      console.error(`server: due work "${job.name}" failed`, error);
    }
  }
}
